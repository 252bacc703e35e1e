#pragma once

#include "platform/toolbox/menu_panel.h"
#include "platform/windows/opening_click.h"

#include <memory>
#include <optional>
#include <vector>

// The titles that an open menu may be exchanged for: the menu bar. Pop-ups have none.
class MenuTitles
{
public:
    virtual ~MenuTitles() = default;
    virtual MenuHandle MenuAt(POINT screen_point) = 0; // null: no title there, or a disabled one
    virtual MenuHandle Neighbour(MenuHandle menu, int step) = 0;
    virtual RECT TitlePlace(MenuHandle menu) = 0;
    virtual void ShowOpen(MenuHandle menu) = 0; // null: none
};

// Follows mouse and keyboard through open menus until something is chosen or they are left.
class MenuTracker
{
public:
    explicit MenuTracker(MenuTitles* titles = nullptr) : m_titles(titles) {}

    // id << 16 | item; item 0: nothing was chosen.
    int32_t Run(MenuHandle menu, const MenuPanel::Place& place, bool by_keyboard);

private:
    void Open(MenuHandle menu, const MenuPanel::Place& place);
    void OpenSubmenu(bool highlight_first);
    void OpenTitle(MenuHandle menu, bool highlight_first);
    void StayOnTop();
    void CloseAbove(size_t level);
    int LevelAt(POINT screen_point) const; // -1: outside of all
    bool MayReopen(POINT screen_point) const;
    void Choose();

    void HandleMouse(const struct MSG& message);
    void MoveTo(POINT screen_point);
    void Press(POINT screen_point);
    void Release(POINT screen_point);
    void HandleKey(const struct MSG& message);
    void FollowSubmenu(); // opens or closes after the pointer has rested

    MenuTitles* m_titles;
    std::vector<std::unique_ptr<MenuPanel>> m_panels;
    std::optional<int> m_button_top; // of a pop-up that opens over its button
    int32_t m_result = 0;
    bool m_done = false;
    bool m_pressed_inside = false; // a release counts
    bool m_title_follows = false;  // the pointer has opened its menu and has not left it since
    OpeningClick m_click;
    uint64_t m_rested_since = 0; // 0: nothing to follow
};
