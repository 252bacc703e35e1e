#include "tavolin/welcome/welcome_book.h"

#include "platform/toolbox/events.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/modal.h"
#include "platform/windows/window.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/content/preference_record.h"
#include "tavolin/base/content/resource_folders.h"
#include "tavolin/base/texts/xml_tree.h"
#include "tavolin/base/windows/program_windows.h"
#include "tavolin/document/canvas.h"
#include "tavolin/upcalls/event_loop.h"
#include "tavolin/upcalls/first_document.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/quitting.h"
#include "tavolin/upcalls/window_procedures.h"

#include <algorithm>

namespace
{

constexpr wchar_t window_class[] = L"DauberyX_BrandedWindow";
constexpr UINT kCloseBook = WM_USER + 123, kTurnPages = WM_USER + 124;

std::unique_ptr<CWelcomeDialog> book;
PendingWelcomeCommand pending;

// An open list follows the mouse, wherever it goes.
bool list_is_open()
{
    return GetCapture() != nullptr;
}

// Runs what the painter chose there. True: the book comes back after that.
bool run_pending_welcome_command()
{
    const PendingWelcomeCommand chosen = std::exchange(pending, {});
    if (chosen.action)
        chosen.action(chosen.address.substr(std::min(chosen.prefix_length, chosen.address.size())));
    return chosen.mode == PendingWelcomeCommand::Mode::ActAndReopen && !quit_was_agreed();
}

// True: it was there, and the painter has done with it.
bool show_welcome_book(WelcomePage page)
{
    if (book || feature_enabled("Chromeless-Mode") || dropped_files_wait()) // they want to be seen
        return false;
    pending = {};
    book = std::make_unique<CWelcomeDialog>(page);
    const bool shown = book->Initialize() && book->Run();
    book.reset();
    return shown;
}

} // namespace

CWelcomeDialog* welcome_book()
{
    return book.get();
}

void show_welcome_book_soon(WelcomePage page, bool then_something_to_paint_on)
{
    PostMessage(program_windows().main, kWelcomeBookMessage, WPARAM(page), then_something_to_paint_on);
}

void answer_welcome_book_message(WPARAM page, LPARAM then_something_to_paint_on)
{
    if (book)
        return;
    if (GetCapture()) { // a menu is open, or something is dragged: that ends first
        ReleaseCapture();
        show_welcome_book_soon(WelcomePage(page), then_something_to_paint_on);
        return;
    }
    if (show_welcome_book(WelcomePage(page)) && run_pending_welcome_command())
        show_welcome_book_soon(WelcomePage::Welcome, then_something_to_paint_on);
    else if (then_something_to_paint_on && !current_document() && !quit_was_agreed())
        open_first_paper();
}

void close_welcome_book()
{
    if (book)
        book->CloseSoon();
}

CWelcomeDialog::CWelcomeDialog(WelcomePage page) : m_page(page) {}

CWelcomeDialog::~CWelcomeDialog()
{
    m_right.view.reset();
    m_left.view.reset();
    if (m_window) {
        SetWindowLong(m_window, GWL_USERDATA, 0);
        DestroyWindow(m_window);
    }
}

// --- The picture and its layout

std::wstring CWelcomeDialog::GetImageFolder() const
{
    constexpr const wchar_t* folders[] = {L"WelcomeBook", L"About", L""};
    TNxStringUTF8 folder;
    return find_resource_folder(folders[size_t(m_page)], folder) ? std::wstring(folder) : std::wstring();
}

std::wstring CWelcomeDialog::GetFileName(File file) const
{
    return file == File::Layout ? L"layout.xml" : L"Welcome.png";
}

void CWelcomeDialog::ParseLayout(const XmlElement& root)
{
    CBrandedWindow::ParseLayout(root);
    for (const XmlElement* const web : root.ChildrenNamed("web")) {
        if (web->Attribute("platform") != "win")
            continue;
        const FRect place = layout_place(*web);
        Side& side = web->Attribute("position") == "left" ? m_left : m_right;
        side.place = {int(place.x), int(place.y), int(place.x + place.width), int(place.y + place.height)};
    }
    const XmlElement* const keys = root.FirstChildNamed("shortcut-keys");
    for (const XmlElement* const key : keys ? keys->ChildrenNamed("key") : std::vector<const XmlElement*>()) {
        if (key->Attribute("value") == "enter")
            m_return_action = utf8_to_w(key->Attribute("action"));
        if (key->Attribute("value") == "escape")
            m_escape_action = utf8_to_w(key->Attribute("action"));
    }
}

bool CWelcomeDialog::Present(uint8_t opacity)
{
    NativeBitmap composed = Composed(m_scale);
    const Surface pixels = composed.Pixels();
    return UpdateLayeredWindow(m_window, nullptr, &pixels, opacity);
}

// In the middle of the program, and no larger than it.
RECT CWelcomeDialog::PlaceInProgram()
{
    const HWND main = program_windows().main;
    RECT room;
    GetClientRect(main, &room);
    m_room = {room.right, room.bottom};
    const auto width = float(m_picture->Width()), height = float(m_picture->Height());
    m_scale = std::min({branded_picture_scale(), float(room.right) / width, float(room.bottom) / height});
    const SIZE size = {int(width * m_scale), int(height * m_scale)};
    POINT corner = {(room.right - size.cx) / 2, (room.bottom - size.cy) / 2};
    ClientToScreen(main, &corner);
    return {corner.x, corner.y, corner.x + size.cx, corner.y + size.cy};
}

RECT CWelcomeDialog::PlaceOf(const Side& side) const
{
    const auto scaled = [this](int length) { return int(float(length) * m_scale); };
    return {scaled(side.place.left), scaled(side.place.top), scaled(side.place.right), scaled(side.place.bottom)};
}

bool CWelcomeDialog::MakeWindow()
{
    WindowClass description;
    description.name = window_class;
    description.procedure = Procedure;
    RegisterClass(description); // false from the second time on
    const RECT place = PlaceInProgram();
    m_window = CreateWindowExW(WS_EX_LAYERED | WS_EX_CONTROLPARENT, window_class, L"", WS_POPUP, place.left, place.top,
                               place.right - place.left, place.bottom - place.top, program_windows().main, 0, nullptr,
                               nullptr);
    SetWindowLong(m_window, GWL_USERDATA, intptr_t(this));
    return m_window && Present(255);
}

// The desktop may give the program another size while the book is open.
void CWelcomeDialog::FollowProgram()
{
    RECT room;
    GetClientRect(program_windows().main, &room);
    if ((room.right == m_room.cx && room.bottom == m_room.cy) || room.right <= 0 || room.bottom <= 0)
        return;
    const RECT place = PlaceInProgram();
    const int width = place.right - place.left, height = place.bottom - place.top;
    SetWindowPos(m_window, nullptr, place.left, place.top, width, height, SWP_NOZORDER | SWP_NOACTIVATE);
    Present(255);
    for (const Side* const side : {&m_right, &m_left})
        if (side->view)
            side->view->SetBounds(PlaceOf(*side), {0, 0, width, height});
    redraw_windows(); // palettes wait for the program's own loop otherwise
}

// --- Its time

void CWelcomeDialog::TurnPagesSoon(const std::wstring& left, const std::wstring& right)
{
    m_left.next_page = left;
    m_right.next_page = right;
    PostMessage(m_window, kTurnPages, 0, 0);
}

void CWelcomeDialog::CloseSoon(const PendingWelcomeCommand& then)
{
    if (then.mode != PendingWelcomeCommand::Mode::None) {
        pending = then;
        if (current_modifiers() & optionKey) // with Alt held, the book stays away from now on
            preference_record().Set(preference_field::welcome_at_start, false);
    }
    PostMessage(m_window, kCloseBook, 0, 0);
}

void CWelcomeDialog::ShowEverything()
{
    ShowWindow(m_window, SW_SHOW);
    for (const Side* const side : {&m_right, &m_left})
        if (side->view)
            side->view->Show(true);
}

LRESULT CWelcomeDialog::Procedure(HWND window, UINT message, WPARAM wparam, LPARAM lparam)
{
    auto* const dialog = reinterpret_cast<CWelcomeDialog*>(GetWindowLong(window, GWL_USERDATA));
    if (!dialog)
        return DefWindowProc(window, message, wparam, lparam);
    switch (message) {
    case WM_CLOSE:
    case kCloseBook:
        dialog->m_left.view.reset();
        dialog->m_right.view.reset();
        dialog->m_window = nullptr;
        DestroyWindow(window);
        return 0;
    case WM_TIMER:
        if (wparam == kFrameTimer)
            dialog->GiveUpFrames();
        return 0;
    case kTurnPages:
        for (Side* const side : {&dialog->m_left, &dialog->m_right})
            if (!side->next_page.empty())
                dialog->OpenPage(*side, std::exchange(side->next_page, {}));
        return 0;
    default:
        return DefWindowProc(window, message, wparam, lparam);
    }
}

// Links and fields of both pages, one after the other.
bool CWelcomeDialog::GoRound(bool backwards)
{
    std::vector<WebView*> pages;
    for (const Side* const side : {&m_left, &m_right})
        if (side->view)
            pages.push_back(side->view->Page());
    if (backwards)
        std::ranges::reverse(pages);
    if (pages.empty())
        return false;
    const HWND focus = GetFocus();
    const auto has_focus = [&](const WebView* page) {
        return page->Window() == focus || IsChild(page->Window(), focus);
    };
    const auto here = std::ranges::find_if(pages, has_focus);
    std::rotate(pages.begin(), here == pages.end() ? pages.begin() : here, pages.end());
    pages.push_back(pages.front()); // its first one again
    return std::ranges::any_of(pages, [&](WebView* page) { return page->FocusNext(backwards); });
}

bool CWelcomeDialog::TakeKey(const MSG& key)
{
    if (list_is_open())
        return false;
    const auto run = [](const std::wstring& action) { return !action.empty() && dispatch_welcome_command(action); };
    switch (key.wParam) {
    case VK_TAB:
        return GoRound(GetKeyState(VK_SHIFT) & 0x8000);
    case VK_ESCAPE:
    case VK_CANCEL:
        return run(m_escape_action);
    case VK_RETURN:
    case VK_ENTER:
        for (const Side* const side : {&m_left, &m_right})
            if (side->view && side->view->Page()->HasFocusedElement())
                return false;
        return run(m_return_action);
    default:
        return run(link_of_shortcut(shortcut_of_key({keyDown, uintptr_t(key.wParam), 0, {}, current_modifiers()})));
    }
}

bool CWelcomeDialog::Holds(HWND window) const
{
    for (HWND frame = GetAncestorFrame(window); frame; frame = GetParent(frame))
        if (frame == m_window)
            return true;
    return false;
}

// Everything else waits, but for what the desktop wants of the program.
bool CWelcomeDialog::Admits(const MSG& message)
{
    const bool is_key = message.message >= WM_KEYDOWN && message.message <= WM_SYSCHAR;
    const bool is_press = message.message > WM_MOUSEMOVE && message.message <= WM_MOUSEWHEEL;
    if (message.message == WM_KEYDOWN && TakeKey(message))
        return false;
    return (!is_key && !is_press && message.message != WM_NCLBUTTONDOWN) || Holds(message.hwnd);
}

bool CWelcomeDialog::Run()
{
    if (!MakeWindow())
        return false;
    CWebControl::RegisterUrlHandlers(welcome_url_handlers());
    OpenPage(m_left, PageFile(m_left));
    OpenPage(m_right, PageFile(m_right));
    const ModalMenuBar menus;
    std::optional<ModalScope> above; // a question that came first, and waits below
    if (is_modal_state())
        above.emplace(m_window);
    const HWND focus = GetFocus();
    ShowEverything();
    if (m_left.view)
        SetFocus(m_left.view->Page()->Window());
    MSG message = {};
    bool goes_on = true;
    while (m_window && (goes_on = GetMessage(&message, nullptr, 0, 0))) {
        if (!Admits(message))
            continue;
        TranslateMessage(&message);
        DispatchMessage(&message);
        if (m_window)
            FollowProgram();
    }
    if (!goes_on)
        PostQuitMessage(int(message.wParam));
    if (IsWindow(focus))
        SetFocus(focus);
    return true;
}
