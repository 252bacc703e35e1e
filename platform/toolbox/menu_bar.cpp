#include "platform/toolbox/menu_bar.h"

#include "platform/drawing/graphics.h"
#include "platform/drawing/theme.h"
#include "platform/screen/answers.h"
#include "platform/toolbox/event_queue.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/menu_items.h"
#include "platform/toolbox/menu_tracking.h"
#include "platform/toolbox/session.h"
#include "platform/toolbox/text.h"
#include "platform/windows/menu_bar.h"
#include "platform/windows/native_window.h"

#include <algorithm>

namespace
{

constexpr int kTitlePadding = 10; // on both sides of a title

NativeFont title_font()
{
    NativeFont font;
    font.size = float(theme::scaled(theme::text_size));
    return font;
}

// The titles of the inserted menus in the frame of the main window.
class ToolboxMenuBar : public MenuBar, public MenuTitles
{
public:
    int Height(int) override { return bar_menus().empty() ? 0 : theme::scaled(theme::menu_bar_height); }

    void Draw(HDC context, const RECT& place) override
    {
        Graphics& graphics = *context;
        graphics.FillRect(place, theme::face);
        graphics.FillRect({place.left, place.bottom - 1, place.right, place.bottom}, theme::soft_border);
        graphics.SetFont(title_font());
        for (const MenuHandle menu : bar_menus()) {
            const RECT title = PlaceInFrame(menu);
            const MenuItems& items = *(*menu)->items;
            if (menu == m_open)
                graphics.FillRect({title.left, title.top, title.right, title.bottom - 1}, theme::accent);
            const uint32_t colour = !items.enabled   ? theme::disabled_text
                                    : menu == m_open ? theme::accent_text
                                                     : theme::text;
            graphics.DrawString(items.title,
                                {float(title.left), float(title.top), float(title.right - title.left),
                                 float(title.bottom - title.top - 1)},
                                colour, {Align::Centre, Align::Centre, false, false, false});
        }
    }

    // The program hears of the press and calls MenuSelect.
    void Press(POINT screen_point) override
    {
        EventRecord event = event_now(mouseDown, 0);
        event.where = {int16_t(screen_point.y), int16_t(screen_point.x)};
        ToolboxEventQueue::Instance().Post(event);
    }

    bool OpenByKey(wchar_t letter) override
    {
        const auto wanted = std::ranges::find_if(bar_menus(), [letter](MenuHandle menu) {
            const MenuItems& items = *(*menu)->items;
            const bool fits = letter == 0 || (!items.title.empty() && lower_case(items.title[0]) == lower_case(letter));
            return items.enabled && fits;
        });
        if (wanted == bar_menus().end())
            return false;
        const RECT title = TitlePlace(*wanted);
        m_by_keyboard = true;
        Press({(title.left + title.right) / 2, (title.top + title.bottom) / 2});
        return true;
    }

    MenuHandle MenuAt(POINT screen_point) override
    {
        const auto found = std::ranges::find_if(bar_menus(), [&](MenuHandle menu) {
            return (*menu)->items->enabled && contains(TitlePlace(menu), screen_point);
        });
        return found == bar_menus().end() ? nullptr : *found;
    }

    MenuHandle Neighbour(MenuHandle menu, int step) override
    {
        const std::vector<MenuHandle>& menus = bar_menus();
        const auto count = int(menus.size());
        auto at = int(std::ranges::find(menus, menu) - menus.begin());
        for (int tried = 0; tried < count; ++tried) {
            at = (at + step + count) % count;
            if ((*menus[size_t(at)])->items->enabled)
                return menus[size_t(at)];
        }
        return nullptr;
    }

    RECT TitlePlace(MenuHandle menu) override
    {
        const HWND frame = current_session().main_window;
        const POINT corner = frame ? window_corner(*frame) : POINT{};
        return moved(PlaceInFrame(menu), corner.x, corner.y);
    }

    void ShowOpen(MenuHandle menu) override
    {
        if (std::exchange(m_open, menu) != menu)
            DrawMenuBar(current_session().main_window);
    }

    bool TakeKeyboardWish() { return std::exchange(m_by_keyboard, false); }

private:
    static RECT PlaceInFrame(MenuHandle menu)
    {
        int left = theme::scaled(theme::padding);
        for (const MenuHandle other : bar_menus()) {
            const int width = measure_text((*other)->items->title, title_font()).cx + 2 * theme::scaled(kTitlePadding);
            if (other == menu)
                return {left, 0, left + width, theme::scaled(theme::menu_bar_height)};
            left += width;
        }
        return {};
    }

    MenuHandle m_open = nullptr;
    bool m_by_keyboard = false;
};

ToolboxMenuBar& toolbox_menu_bar()
{
    static ToolboxMenuBar s_bar;
    return s_bar;
}

bool s_announced = false;

} // namespace

void MacDrawMenuBar()
{
    const HWND frame = current_session().main_window;
    if (!live_window(frame) || !current_session().menu_bar)
        return;
    set_menu_bar(frame, bar_menus().empty() ? nullptr : &toolbox_menu_bar());
    DrawMenuBar(frame);
}

void remove_menu_bar()
{
    set_menu_bar(current_session().main_window, nullptr);
}

void announce_menu(MenuHandle menu)
{
    s_announced = true;
    ToolboxEvent event;
    event.type = {'menu', kMenuOpening};
    event.menu = plain_handle(menu);
    tell_event_handlers(event);
}

void announce_menu_to_program(MenuHandle menu)
{
    s_announced = false;
    if (const HWND frame = current_session().main_window)
        SendMessage(frame, WM_INITMENUPOPUP, WPARAM(menu), 0);
    if (!s_announced)
        announce_menu(menu);
}

int32_t MenuSelect(Point where)
{
    ToolboxMenuBar& bar = toolbox_menu_bar();
    const bool by_keyboard = bar.TakeKeyboardWish();
    if (const auto answer = take_queued_answer(Question::PopUpMenu))
        return answer->number;
    if (const HWND frame = current_session().main_window)
        SendMessage(frame, WM_INITMENU, 0, 0);
    const MenuHandle menu = bar.MenuAt({where.h, where.v});
    if (!menu)
        return 0;
    bar.ShowOpen(menu);
    return MenuTracker(&bar).Run(menu, {bar.TitlePlace(menu)}, by_keyboard);
}

int32_t PopUpMenuSelect(MenuHandle menu, int16_t top, int16_t left, int16_t item_under_pointer)
{
    if (!menu)
        return 0;
    if (const auto answer = take_queued_answer(Question::PopUpMenu))
        return int32_t(uint32_t(uint16_t((*menu)->menuID)) << 16 | uint16_t(answer->number));
    return MenuTracker().Run(menu, {{left, top, left, top}, false, item_under_pointer}, false);
}
