#include "tavolin/welcome/web_control.h"

#include "platform/drawing/context.h"
#include "platform/drawing/theme.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/window.h"
#include "tavolin/base/content/resource_folders.h"
#include "tavolin/base/windows/program_windows.h"

#include <algorithm>

namespace
{

constexpr wchar_t window_class[] = L"Daubery9_WebWindow";
constexpr uintptr_t keys_timer = 1;

std::vector<CWebControl::UrlHandler>& url_handlers()
{
    static std::vector<CWebControl::UrlHandler> handlers;
    return handlers;
}

int controls = 0; // that live

std::wstring escaped(std::wstring text)
{
    for (const auto& [character, entity] : {std::pair{L'&', L"&amp;"}, {L'<', L"&lt;"}, {L'>', L"&gt;"}})
        for (size_t at = text.find(character); at != text.npos; at = text.find(character, at + 1))
            text.replace(at, 1, entity);
    return text;
}

} // namespace

CWebControl::CWebControl(HWND parent, const RECT& place, bool scroll_bars, bool keys_go_back)
    : m_parent(parent), m_place(place), m_scroll_bars(scroll_bars), m_keys_go_back(keys_go_back)
{
    ++controls;
}

CWebControl::~CWebControl()
{
    m_view.reset();
    if (m_window) {
        SetWindowLong(m_window, GWL_USERDATA, 0);
        DestroyWindow(m_window);
    }
    if (--controls == 0)
        url_handlers().clear();
}

bool CWebControl::Create()
{
    if (m_view)
        return true;
    if (!IsWindow(m_parent))
        return false;
    WindowClass description;
    description.name = window_class;
    description.procedure = Procedure;
    RegisterClass(description); // false from the second time on
    POINT corner = {m_place.left, m_place.top};
    ClientToScreen(m_parent, &corner);
    const int width = m_place.right - m_place.left, height = m_place.bottom - m_place.top;
    m_window = CreateWindowExW(WS_EX_CONTROLPARENT, window_class, L"", WS_POPUP | WS_CLIPCHILDREN, corner.x, corner.y,
                               width, height, m_parent, 0, nullptr, nullptr);
    if (!m_window)
        return false;
    SetWindowLong(m_window, GWL_USERDATA, intptr_t(this));
    const int border = m_keys_go_back ? theme::scaled(1) : 0;
    m_view = std::make_unique<WebView>(m_window, RECT{border, border, width - border, height - border}, m_scroll_bars);
    m_view->before_navigate = [this](const std::wstring& address) { return TakeAddress(address); };
    m_view->document_complete = [this](const std::wstring& address) {
        if (m_complete)
            m_complete(address);
    };
    return true;
}

// Only what the program brought with it may command it.
bool CWebControl::TakeAddress(const std::wstring& address) const
{
    const auto handler = std::ranges::find_if(
        url_handlers(), [&](const UrlHandler& known) { return address.starts_with(known.prefix); });
    if (handler == url_handlers().end())
        return false;
    return !m_view->Address().starts_with(resource_root()) || handler->run(address);
}

void CWebControl::RegisterUrlHandlers(const std::vector<UrlHandler>& handlers)
{
    url_handlers().insert(url_handlers().end(), handlers.begin(), handlers.end());
}

void CWebControl::Show(bool show)
{
    if (Create())
        ShowWindow(m_window, show ? SW_SHOWNOACTIVATE : SW_HIDE);
}

void CWebControl::SetBounds(const RECT& place, const RECT& visible)
{
    m_place = place;
    if (!Create())
        return;
    POINT corner = {0, 0};
    ClientToScreen(m_parent, &corner);
    const RECT shown = {std::max(place.left, visible.left), std::max(place.top, visible.top),
                        std::min(place.right, visible.right), std::min(place.bottom, visible.bottom)};
    const int width = std::max(0, int(shown.right - shown.left)), height = std::max(0, int(shown.bottom - shown.top));
    SetWindowPos(m_window, nullptr, shown.left + corner.x, shown.top + corner.y, width, height,
                 SWP_NOZORDER | SWP_NOACTIVATE | SWP_SHOWWINDOW);
    MoveWindow(m_view->Window(), place.left - shown.left, place.top - shown.top, place.right - place.left,
               place.bottom - place.top, true);
}

bool CWebControl::Navigate(const std::wstring& address, const std::wstring& suffix)
{
    return !Create() || m_view->Navigate(address + suffix);
}

void CWebControl::SetDocumentCompleteCallback(std::function<void(const std::wstring&)> callback)
{
    m_complete = std::move(callback);
}

bool CWebControl::FindElement(const std::wstring& name)
{
    return Create() && m_view->HasElement(name);
}

bool CWebControl::AddSelectOption(const std::wstring& list, const std::wstring& text)
{
    return Create() && m_view->AddSelectOption(list, text);
}

bool CWebControl::SetSelectedIndex(const std::wstring& list, int index)
{
    return Create() && m_view->SetSelectedIndex(list, index);
}

int CWebControl::SelectedIndex(const std::wstring& list)
{
    return Create() ? m_view->SelectedIndex(list) : -1;
}

bool CWebControl::SetInnerHTML(const std::wstring& element, const std::wstring& html)
{
    return Create() && m_view->SetInnerHTML(element, html);
}

bool CWebControl::SetCheckBox(const std::wstring& box, bool ticked)
{
    return Create() && m_view->SetCheckBox(box, ticked);
}

bool CWebControl::IsChecked(const std::wstring& box)
{
    return Create() && m_view->IsChecked(box);
}

bool CWebControl::SetScriptVariable(const std::wstring& name, const std::wstring& value)
{
    SetInnerHTML(name, escaped(value));
    return true;
}

void CWebControl::DefineFunction(const std::wstring& name, std::function<void(const std::wstring&)> function)
{
    if (Create())
        m_view->DefineFunction(name, std::move(function));
}

bool CWebControl::CallScriptFunction(const std::wstring& name)
{
    return Create() && m_view->CallScriptFunction(name);
}

LRESULT CWebControl::Procedure(HWND window, UINT message, WPARAM wparam, LPARAM lparam)
{
    auto* const control = reinterpret_cast<CWebControl*>(GetWindowLong(window, GWL_USERDATA));
    return control ? control->Handle(message, wparam, lparam) : DefWindowProc(window, message, wparam, lparam);
}

LRESULT CWebControl::Handle(UINT message, WPARAM wparam, LPARAM lparam)
{
    constexpr UINT pause = 100; // milliseconds
    const auto button_is_down = [] { return (GetKeyState(VK_LBUTTON) | GetKeyState(VK_RBUTTON)) & 0x8000; };
    if (message == WM_ACTIVATE && m_keys_go_back && button_is_down())
        SetTimer(m_window, keys_timer, pause, nullptr);
    if (message == WM_TIMER && wparam == keys_timer && !button_is_down()) {
        KillTimer(m_window, keys_timer);
        SetActiveWindow(program_windows().main);
    }
    if (message == WM_PAINT && m_keys_go_back) {
        PAINTSTRUCT paint;
        RECT client;
        const HDC context = BeginPaint(m_window, &paint);
        GetClientRect(m_window, &client);
        context->FrameRect(client, theme::border, theme::scaled(1));
        EndPaint(m_window, &paint);
        return 0;
    }
    return DefWindowProc(m_window, message, wparam, lparam);
}
