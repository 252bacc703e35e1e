#include "tavolin/framework/palettes/drawer.h"

#include "platform/drawing/context.h"
#include "platform/drawing/theme.h"
#include "platform/windows/controls.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/modal.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/windows/program_windows.h"
#include "tavolin/framework/core/attribute_numbers.h"
#include "tavolin/framework/core/item_factory.h"
#include "tavolin/framework/widgets/palette.h"
#include "tavolin/upcalls/palettes.h"

#include <algorithm>

namespace Framework
{

namespace
{

constexpr const wchar_t* window_class = L"Daubery_DrawerWindow";
constexpr const char* state_source = "drawer-state";

void register_window_class()
{
    static const bool registered = RegisterClass({.name = window_class, .procedure = DefWindowProcW});
    (void)registered;
}

// Of the documents, in the main window.
Utility::Bounds document_area()
{
    RECT area = {};
    GetWindowRect(program_windows().client, &area);
    POINT corner = {area.left, area.top};
    ScreenToClient(program_windows().main, &corner);
    return {corner.x, corner.y, area.right - area.left, area.bottom - area.top};
}

// What is docked to that edge stands between the strip and the documents.
int32_t left_edge(int32_t documents)
{
    for (Object* const element : ItemFactory::Instance().TopLevelElements())
        if (element->GetDock() == kDockLeft && element->IsShown() && dynamic_cast<Palette*>(element))
            documents = std::min(documents, element->GetBounds().x);
    return documents;
}

} // namespace

Drawer::~Drawer()
{
    m_slide.Stop();
    m_watch.Stop();
    DestroyOwnWindow();
    if (IsWindow(m_frame))
        DestroyWindow(m_frame);
}

void Drawer::LoadAttributes(AttributeMap& attributes)
{
    constexpr int32_t usual_strip = 51;
    WindowElement::LoadAttributes(attributes);
    m_starts_open = attributes["state"] == "open";
    m_animation_time = number_or(attributes["animation-time"], 0);
    m_closed_width = scaled_number(attributes["closed-width"], usual_strip);
}

int32_t Drawer::GetDefaultWidth()
{
    return theme::scaled(366);
}

int32_t Drawer::GetDefaultHeight()
{
    return document_area().height;
}

void Drawer::BindDataSource()
{
    register_window_class();
    m_frame = CreateWindowExW(WS_EX_TOOLWINDOW | WS_EX_NOACTIVATE, window_class, L"", WS_POPUP | WS_CLIPCHILDREN, 0, 0,
                              0, 0, program_windows().main, 0, nullptr, nullptr);
    const Utility::Bounds place = GetBounds();
    TakeWindow(CreateWindowExW(WS_EX_CONTROLPARENT, window_class, L"", WS_CHILD | WS_VISIBLE | WS_CLIPCHILDREN, 0, 0,
                               place.width, place.height, m_frame, 0, nullptr, nullptr));
    m_shown_width = m_closed_width;
    Object::BindDataSource();
    if (m_starts_open)
        StoreState(true);
    TellState();
}

// --- Its place

void Drawer::SetBounds(int32_t x, int32_t y, int32_t width, int32_t height)
{
    Object::SetBounds(x, y, width, height);
    if (!GetWindow())
        return;
    const Utility::Bounds place = GetBounds();
    MoveWindow(GetWindow(), m_shown_width - place.width, 0, place.width, place.height, true);
    ShowPart(m_shown_width);
}

// As high as the documents, and left of them, where they leave room for the strip.
void Drawer::UpdateLayout()
{
    const Utility::Bounds documents = document_area();
    SetBounds(left_edge(documents.x) - GetStrip(), documents.y, GetBounds().width, documents.height);
    ArrangeChildren();
}

void Drawer::ShowPart(int32_t width)
{
    m_shown_width = width;
    const Utility::Bounds place = GetBounds();
    POINT corner = {place.x, place.y};
    ClientToScreen(program_windows().main, &corner);
    MoveWindow(m_frame, corner.x, corner.y, width, place.height, true);
    SetWindowPos(GetWindow(), nullptr, width - place.width, 0, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
    ShowWindow(m_frame, IsShown() && width > 0 ? SW_SHOWNOACTIVATE : SW_HIDE);
}

int32_t Drawer::GetStrip() const
{
    return IsShown() && m_frame ? m_closed_width : 0;
}

void Drawer::Show()
{
    Object::Show();
    GiveStripFree();
}

void Drawer::Hide()
{
    Object::Hide();
    GiveStripFree();
}

// Or takes it.
void Drawer::GiveStripFree()
{
    if (!m_frame)
        return;
    if (m_closed_width > 0) {
        arrange_palette_windows();
        UpdateLayout();
    }
    ShowPart(m_shown_width);
}

void Drawer::ShowEnabled(bool enabled)
{
    if (m_frame)
        EnableWindow(m_frame, enabled);
}

// --- Open and closed

void Drawer::OnDataChanged(DataBinding::IDataSource* source)
{
    const auto* const open = dynamic_cast<DataBinding::TypedDataSource<bool>*>(source);
    if (!open)
        return;
    if (open->GetValue())
        Open();
    else
        Close();
    TellState();
}

void Drawer::TellState()
{
    DataBinding::set_source_value(
        "drawer-open-close-button-tooltip",
        StringTable::Instance().Lookup(L"Toolbox Tooltips", m_open ? L"Close Brush Drawer" : L"Open Brush Drawer"));
    NotificationMap state = {{"drawer-toggle", m_open ? "open" : "close"}};
    HandleNotification("drawer-toggle", state);
}

// Through the source, for the buttons that show it.
void Drawer::StoreState(bool open)
{
    if (auto* const state = dynamic_cast<DataBinding::TypedDataSource<bool>*>(GetSource()))
        state->SetValue(open);
    else if (open)
        Open();
    else
        Close();
}

void Drawer::Open()
{
    constexpr uint32_t watch_period = 100; // milliseconds
    if (m_open || !GetWindow())
        return;
    m_open = true;
    UpdateLayout();
    SetWindowPos(m_frame, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
    SlideTo(GetBounds().width);
    SetFocus(GetWindow());
    m_watch.Start(watch_period, [this] { CloseWhenLeft(); });
}

void Drawer::Close()
{
    if (!m_open)
        return;
    m_open = false;
    m_watch.Stop();
    if (GetFocus() && IsChild(m_frame, GetFocus()))
        SetFocus(program_windows().main);
    SlideTo(m_closed_width);
}

void Drawer::CloseWhenLeft()
{
    const HWND focus = GetFocus();
    if (m_open && !is_modal_state() && focus != GetWindow() && !IsChild(m_frame, focus))
        StoreState(false);
}

void Drawer::SlideTo(int32_t width)
{
    constexpr uint32_t frame_time = 15; // milliseconds
    m_slide_start = m_shown_width;
    m_slide_end = width;
    m_slide_began = GetTickCount();
    m_slide.Start(frame_time, [this] { Slide(); });
    Slide();
}

void Drawer::Slide()
{
    const uint32_t passed = GetTickCount() - m_slide_began;
    const double share = passed >= uint32_t(std::max(m_animation_time, 1)) ? 1 : double(passed) / m_animation_time;
    ShowPart(m_slide_start + int32_t((m_slide_end - m_slide_start) * share));
    if (share >= 1)
        m_slide.Stop();
}

void Drawer::HandleNotification(const std::string& name, NotificationMap& arguments)
{
    if (name == "main-frame-resize" || name == "main-frame-move")
        StoreState(false);
    if (name == "main-frame-resize-complete" || name == "main-frame-resize" || name == "application-loaded" ||
        name == "drawer-resize")
        UpdateLayout();
    WindowElement::HandleNotification(name, arguments);
}

// --- Its look

bool Drawer::HandleMessage(HWND window, UINT message, WPARAM w, LPARAM l, LRESULT& result)
{
    if (message == WM_ERASEBKGND) {
        result = 1;
        return true;
    }
    if (message == WM_KEYDOWN && w == VK_ESCAPE) {
        StoreState(false);
        return true;
    }
    if (message >= WM_KEYDOWN && message <= WM_SYSKEYUP) { // those of commands
        result = SendMessage(program_windows().main, message, w, l);
        return true;
    }
    if (message != WM_PAINT)
        return false;
    PAINTSTRUCT paint;
    Graphics& graphics = *BeginPaint(window, &paint);
    const Utility::Bounds place = GetBounds();
    graphics.FillRect({0, 0, place.width, place.height}, theme::face);
    const int32_t edge = place.width - m_shown_width; // it lies under the documents' edge there
    const auto shadow = float(theme::scaled(6));
    graphics.FillRect({edge, 0, edge + int32_t(shadow), place.height},
                      Fill::Linear(float(edge), 0, float(edge) + shadow, 0, theme::soft_border, theme::face, false));
    graphics.FrameRect({edge - 1, 0, place.width, place.height}, theme::border);
    EndPaint(window, &paint);
    result = 0;
    return true;
}

} // namespace Framework

void toggle_brush_drawer()
{
    if (auto* const state = DataBinding::find_source<bool>(Framework::state_source))
        state->SetValue(!state->GetValue());
}
