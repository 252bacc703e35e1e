#pragma once

#include "platform/screen/screen.h"
#include "platform/toolbox/menus.h"

#include <optional>
#include <string>
#include <vector>

struct MenuItem;

// One open menu on the screen. It draws itself; who moves through it is for others to know.
class MenuPanel
{
public:
    // Where it may open: under (or beside) `anchor`, in screen coordinates; `beside` for submenus.
    struct Place {
        RECT anchor;
        bool beside = false;
        int16_t item_at_anchor = 0; // a pop-up opens with this item over the anchor
    };

    MenuPanel(MenuHandle menu, const Place& place);

    MenuHandle Menu() const { return m_menu; }
    bool Contains(POINT screen_point) const;
    int16_t ItemAt(POINT screen_point) const; // 0: none
    RECT ItemPlace(int16_t item) const;       // on the screen

    int16_t Highlighted() const { return m_highlighted; }
    void Highlight(int16_t item);           // scrolls it into view; 0: none
    void HighlightNext(int step);           // the next one that can be chosen
    bool HighlightByLetter(wchar_t letter); // the next one that begins with it
    void Scroll(int pixels);

    // Null: to the top of everything.
    void MoveBelow(const MenuPanel* other) { m_window.MoveBelow(other ? &other->m_window : nullptr); }

private:
    struct Row {
        int top, height; // from the first one
    };

    void Measure();
    void Stand(const Place& place);
    int Content() const { return m_rows.empty() ? 0 : m_rows.back().top + m_rows.back().height; }
    RECT Inside() const; // in the panel's own pixels, where items are seen
    void Draw();
    void DrawRow(class Graphics& graphics, const MenuItem& item, const RECT& place, bool highlighted) const;

    MenuHandle m_menu;
    std::vector<Row> m_rows;
    int m_width = 0;
    int m_scrolled = 0;
    int16_t m_highlighted = 0;
    ScreenWindow m_window;
};

// What stands at the right of an item.
std::wstring shown_shortcut(const MenuItem& item);
