#include "platform/toolbox/menu_tracking.h"

#include "platform/drawing/theme.h"
#include "platform/screen/back_end.h"
#include "platform/screen/clock.h"
#include "platform/toolbox/menu_bar.h"
#include "platform/toolbox/menu_items.h"
#include "platform/toolbox/session.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/window.h"

#include <algorithm>

namespace
{

constexpr uint32_t kRest = 180; // ms before a submenu opens or gives way

bool button_held() // as of the newest message: the hand may be ahead
{
    return (GetKeyState(VK_LBUTTON) | GetKeyState(VK_RBUTTON)) & 0x8000;
}

// An unseen window that the mouse belongs to while menus are open.
class MouseHolder
{
public:
    MouseHolder()
    {
        static const bool s_registered = [] {
            WindowClass description;
            description.name = kClass;
            description.procedure = DefWindowProcW;
            return RegisterClass(description);
        }();
        (void)s_registered;
        m_window = CreateWindowExW(WS_EX_TOOLWINDOW | WS_EX_NOACTIVATE, kClass, L"", WS_POPUP, 0, 0, 1, 1, nullptr, 0,
                                   nullptr, nullptr);
        m_before = SetCapture(m_window);
    }
    ~MouseHolder()
    {
        if (Holds()) // whoever had the press learns of no release that the menus have seen
            SetCapture(button_held() ? m_before : nullptr);
        DestroyWindow(m_window);
    }
    MouseHolder(const MouseHolder&) = delete;

    bool Holds() const { return GetCapture() == m_window; }

private:
    static constexpr const wchar_t* kClass = L"toolbox menu";
    HWND m_window;
    HWND m_before;
};

bool is_mouse(UINT message)
{
    return (message >= WM_MOUSEFIRST && message <= WM_MOUSELAST) ||
           (message >= WM_NCLBUTTONDOWN && message <= WM_NCMOUSEMOVE);
}

} // namespace

int32_t MenuTracker::Run(MenuHandle menu, const MenuPanel::Place& place, bool by_keyboard)
{
    const MouseHolder holder;
    m_pressed_inside = button_held();
    MenuPanel::Place around_pointer = place;
    if (m_pressed_inside && !place.item_at_anchor) { // a button may lie above the place where its menu hangs
        const POINT pressed = message_point(LPARAM(GetMessagePos()));
        RECT& anchor = around_pointer.anchor;
        anchor.top = std::min(anchor.top, pressed.y);
        anchor.right = std::max(anchor.right, pressed.x);
    }
    Open(menu, around_pointer);
    if (place.item_at_anchor)
        m_button_top = place.anchor.top;
    if (by_keyboard)
        m_panels.back()->HighlightNext(1);
    else if (place.item_at_anchor)
        m_panels.back()->Highlight(place.item_at_anchor);

    while (!m_done && holder.Holds()) {
        MSG message;
        if (!PeekMessage(&message, nullptr, 0, 0, PM_REMOVE)) {
            FollowSubmenu();
            if (m_rested_since)
                WaitMessageFor(kRest);
            else
                WaitMessage();
        } else if (message.message == WM_QUIT) {
            PostQuitMessage(int(message.wParam));
            break;
        } else if (is_mouse(message.message)) {
            HandleMouse(message);
        } else if (message.message >= WM_KEYDOWN && message.message <= WM_SYSCHAR) {
            HandleKey(message);
        } else {
            DispatchMessage(&message);
            StayOnTop();
        }
    }
    m_panels.clear();
    if (m_titles)
        m_titles->ShowOpen(nullptr);
    return m_result;
}

void MenuTracker::Open(MenuHandle menu, const MenuPanel::Place& place)
{
    announce_menu_to_program(menu);
    m_panels.push_back(std::make_unique<MenuPanel>(menu, place));
}

void MenuTracker::OpenSubmenu(bool highlight_first)
{
    const MenuPanel& panel = *m_panels.back();
    const MenuItem* item = menu_item(panel.Menu(), panel.Highlighted());
    const MenuHandle submenu = item && item->HasSubmenu() ? GetMenuHandle(item->mark) : nullptr;
    if (!submenu || (*submenu)->items->list.empty())
        return;
    Open(submenu, {panel.ItemPlace(panel.Highlighted()), true});
    if (highlight_first)
        m_panels.back()->HighlightNext(1);
}

void MenuTracker::OpenTitle(MenuHandle menu, bool highlight_first)
{
    if (!menu || menu == m_panels.front()->Menu())
        return;
    m_panels.clear();
    m_titles->ShowOpen(menu);
    Open(menu, {m_titles->TitlePlace(menu)});
    m_title_follows = !highlight_first;
    if (highlight_first)
        m_panels.back()->HighlightNext(1);
}

// A window that is made meanwhile takes all others with it above the menus.
void MenuTracker::StayOnTop()
{
    const MenuPanel* above = nullptr;
    for (size_t level = m_panels.size(); level-- > 0;) {
        m_panels[level]->MoveBelow(above);
        above = m_panels[level].get();
    }
}

void MenuTracker::CloseAbove(size_t level)
{
    if (m_panels.size() > level + 1)
        m_panels.resize(level + 1);
}

int MenuTracker::LevelAt(POINT screen_point) const
{
    for (size_t level = m_panels.size(); level-- > 0;)
        if (m_panels[level]->Contains(screen_point))
            return int(level);
    return -1;
}

// Buttons may be wider than their menus.
bool MenuTracker::MayReopen(POINT screen_point) const
{
    if (m_titles)
        return m_titles->MenuAt(screen_point);
    const int below = m_button_top ? screen_point.y - *m_button_top : -1;
    return below >= 0 && below < theme::scaled(theme::menu_item_height);
}

void MenuTracker::Choose()
{
    const MenuPanel& panel = *m_panels.back();
    const MenuItem* item = menu_item(panel.Menu(), panel.Highlighted());
    if (!item)
        return;
    if (item->HasSubmenu()) {
        OpenSubmenu(true);
        return;
    }
    m_result = int32_t(uint32_t(uint16_t((*panel.Menu())->menuID)) << 16 | uint16_t(panel.Highlighted()));
    m_done = true;
}

void MenuTracker::HandleMouse(const MSG& message)
{
    switch (message.message) {
    case WM_MOUSEMOVE:
        MoveTo(message.pt);
        break;
    case WM_LBUTTONDOWN:
    case WM_RBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
    case WM_RBUTTONDBLCLK:
        Press(message.pt);
        break;
    case WM_LBUTTONUP:
    case WM_RBUTTONUP:
        Release(message.pt);
        break;
    case WM_MOUSEWHEEL:
        if (const int level = LevelAt(message.pt); level >= 0)
            m_panels[size_t(level)]->Scroll(-int16_t(high_word(message.wParam)) / 2);
        break;
    default:
        break;
    }
}

void MenuTracker::MoveTo(POINT point)
{
    const int level = LevelAt(point);
    if (level < 0) {
        if (m_titles)
            OpenTitle(m_titles->MenuAt(point), false);
        if (!m_panels.empty() && m_panels.size() == 1)
            m_panels.back()->Highlight(0);
        return;
    }
    m_title_follows = false;
    MenuPanel& panel = *m_panels[size_t(level)];
    const int16_t item = panel.ItemAt(point);
    if (item == panel.Highlighted() && size_t(level) + 1 == m_panels.size())
        return;
    // While a submenu is open, the pointer may cross other items on its way there.
    if (size_t(level) + 1 == m_panels.size())
        panel.Highlight(item);
    m_rested_since = clock_milliseconds();
}

void MenuTracker::FollowSubmenu()
{
    if (!m_rested_since || clock_milliseconds() - m_rested_since < kRest)
        return;
    m_rested_since = 0;
    const POINT point = screen_pointer();
    const int level = LevelAt(point);
    if (level < 0)
        return;
    MenuPanel& panel = *m_panels[size_t(level)];
    const int16_t item = panel.ItemAt(point);
    if (size_t(level) + 1 < m_panels.size() && item == panel.Highlighted())
        return;
    CloseAbove(size_t(level));
    panel.Highlight(item);
    OpenSubmenu(false);
}

void MenuTracker::Press(POINT point)
{
    m_click.Press();
    if (tip_bounced()) {
        m_pressed_inside = true;
        return;
    }
    const int level = LevelAt(point);
    const bool opens = std::exchange(m_title_follows, false) && level < 0 && m_titles->MenuAt(point);
    m_pressed_inside = level >= 0 || opens;
    if (opens) { // pens and fingers come to a title as they press it
        m_click = {};
        return;
    }
    if (level < 0) {
        m_done = true;
        if (!MayReopen(point))
            press_only_closes();
        return;
    }
    CloseAbove(size_t(level));
    m_panels.back()->Highlight(m_panels.back()->ItemAt(point));
}

void MenuTracker::Release(POINT point)
{
    const bool may_choose = m_click.Release();
    if (!std::exchange(m_pressed_inside, false) || !may_choose)
        return;
    const int level = LevelAt(point);
    if (level < 0) {
        m_done = !m_titles || !m_titles->MenuAt(point);
        return;
    }
    CloseAbove(size_t(level));
    MenuPanel& panel = *m_panels.back();
    panel.Highlight(panel.ItemAt(point));
    Choose();
}

void MenuTracker::HandleKey(const MSG& message)
{
    if (message.message != WM_KEYDOWN && message.message != WM_SYSKEYDOWN)
        return;
    MenuPanel& panel = *m_panels.back();
    const MenuItem* item = menu_item(panel.Menu(), panel.Highlighted());
    m_rested_since = 0;
    switch (message.wParam) {
    case VK_UP:
        panel.HighlightNext(-1);
        break;
    case VK_DOWN:
        panel.HighlightNext(1);
        break;
    case VK_HOME:
    case VK_END:
        panel.Highlight(0);
        panel.HighlightNext(message.wParam == VK_HOME ? 1 : -1);
        break;
    case VK_RIGHT:
        if (item && item->HasSubmenu())
            OpenSubmenu(true);
        else if (m_titles)
            OpenTitle(m_titles->Neighbour(m_panels.front()->Menu(), 1), true);
        break;
    case VK_LEFT:
        if (m_panels.size() > 1)
            m_panels.pop_back();
        else if (m_titles)
            OpenTitle(m_titles->Neighbour(m_panels.front()->Menu(), -1), true);
        break;
    case VK_ESCAPE:
        if (m_panels.size() > 1)
            m_panels.pop_back();
        else
            m_done = true;
        break;
    case VK_F10:
    case VK_MENU:
        m_done = true;
        break;
    case VK_RETURN:
    case VK_ENTER:
    case VK_SPACE:
        Choose();
        break;
    default:
        if (const wchar_t letter = typed_character(message.lParam);
            !(letter && panel.HighlightByLetter(letter)) && message.wParam >= 'A' && message.wParam <= 'Z')
            panel.HighlightByLetter(wchar_t(message.wParam));
    }
}
