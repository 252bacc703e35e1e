#include "platform/toolbox/menu_panel.h"

#include "platform/drawing/control_parts.h"
#include "platform/toolbox/menu_items.h"
#include "platform/toolbox/port.h"
#include "platform/toolbox/text.h"

#include <algorithm>

namespace
{

constexpr int kShadow = 8; // around the panel
constexpr int kMargin = 4; // above the first item and below the last
constexpr int kTickColumn = 24;
constexpr int kGap = 28; // between text and shortcut
constexpr int kArrowColumn = 20;
constexpr int kArrowGap = 12; // between the text and its arrow, beyond the column
constexpr int kLeastWidth = 120;

int scaled(int pixels)
{
    return theme::scaled(pixels);
}

NativeFont menu_font()
{
    NativeFont font;
    font.size = float(scaled(theme::text_size));
    return font;
}

FRect float_rect(const RECT& rect)
{
    return {float(rect.left), float(rect.top), float(rect.right - rect.left), float(rect.bottom - rect.top)};
}

RECT inset(const RECT& rect, int by)
{
    return {rect.left + by, rect.top + by, rect.right - by, rect.bottom - by};
}

RECT monitor_at(POINT point)
{
    const std::vector<MonitorInfo> monitors = screen_monitors();
    const auto found =
        std::ranges::find_if(monitors, [point](const MonitorInfo& monitor) { return contains(monitor.bounds, point); });
    return found == monitors.end() ? monitors.front().work_area : found->work_area;
}

// Soft, a little below the panel.
void draw_shadow(Graphics& graphics, const RECT& panel)
{
    const int reach = scaled(kShadow);
    for (int step = reach; step > 0; step -= 2) {
        Path shape;
        const RECT ring = moved(inset(panel, -step + scaled(2)), 0, scaled(2));
        shape.RoundRectangle(float_rect(ring), float(step));
        graphics.FillPath(shape, Fill(uint32_t(0x0A000000)));
    }
}

} // namespace

std::wstring shown_shortcut(const MenuItem& item)
{
    if (!item.shortcut.empty())
        return item.shortcut.substr(item.shortcut.front() == L'\t');
    if (item.command <= ' ')
        return {};
    return Qmw_GetMenuShortcutString(std::wstring(1, wchar_t(mac_roman_character(uint8_t(item.command)))), true, false,
                                     false);
}

MenuPanel::MenuPanel(MenuHandle menu, const Place& place) : m_menu(menu)
{
    Measure();
    Stand(place);
    m_window.SetTranslucent(true);
    m_window.MoveBelow(nullptr);
    Draw();
    m_window.Show(true);
}

void MenuPanel::Measure()
{
    const NativeFont font = menu_font();
    int text = 0;
    int shortcut = 0;
    int top = 0;
    for (const MenuItem& item : (*m_menu)->items->list) {
        const int height = scaled(item.IsLine() ? theme::separator_height : theme::menu_item_height);
        m_rows.push_back({top, height});
        top += height;
        text = std::max(text, int(measure_text(item.text, font).cx) + (item.HasSubmenu() ? scaled(kArrowGap) : 0));
        const std::wstring keys = shown_shortcut(item);
        if (!keys.empty())
            shortcut = std::max(shortcut, int(measure_text(keys, font).cx) + scaled(kGap));
    }
    m_width = std::max(scaled(kTickColumn) + text + shortcut + scaled(kArrowColumn), scaled(kLeastWidth));
}

void MenuPanel::Stand(const Place& place)
{
    const int frame = scaled(kMargin);
    const RECT room = monitor_at({place.anchor.left, place.anchor.top});
    const int width = m_width + 2;
    const int height = std::min(Content() + 2 * frame, int(room.bottom - room.top));

    int left = place.beside ? place.anchor.right - scaled(2) : place.anchor.left;
    int top = place.beside ? place.anchor.top - frame : place.anchor.bottom;
    if (place.item_at_anchor > 0 && size_t(place.item_at_anchor) <= m_rows.size())
        top = place.anchor.top - frame - m_rows[size_t(place.item_at_anchor) - 1].top;
    if (place.beside && left + width > room.right) // to the other side
        left = place.anchor.left - width + scaled(2);
    if (!place.beside && !place.item_at_anchor) { // never over the pointer that opened it
        if (left + width > room.right)
            left = place.anchor.right - width;
        if (top + height > room.bottom && place.anchor.top - height >= room.top)
            top = place.anchor.top - height;
        else if (top + height > room.bottom) // too high for either side: beside the pointer, or the title
            left = place.anchor.right + width <= room.right ? place.anchor.right : place.anchor.left - width;
    }
    left = std::clamp(left, int(room.left), std::max(int(room.left), int(room.right) - width));
    top = std::clamp(top, int(room.top), std::max(int(room.top), int(room.bottom) - height));

    m_window.Place(inset({left, top, left + width, top + height}, -scaled(kShadow)));
}

RECT MenuPanel::Inside() const
{
    const RECT& bounds = m_window.Bounds();
    const RECT panel = inset({0, 0, bounds.right - bounds.left, bounds.bottom - bounds.top}, scaled(kShadow));
    return {panel.left + 1, panel.top + scaled(kMargin), panel.right - 1, panel.bottom - scaled(kMargin)};
}

bool MenuPanel::Contains(POINT screen_point) const
{
    return contains(inset(m_window.Bounds(), scaled(kShadow)), screen_point);
}

RECT MenuPanel::ItemPlace(int16_t item) const
{
    const Row& row = m_rows[size_t(item) - 1];
    const RECT inside = moved(Inside(), m_window.Bounds().left, m_window.Bounds().top);
    const int top = inside.top + row.top - m_scrolled;
    return {inside.left, top, inside.right, top + row.height};
}

int16_t MenuPanel::ItemAt(POINT screen_point) const
{
    const RECT inside = moved(Inside(), m_window.Bounds().left, m_window.Bounds().top);
    if (!contains(inside, screen_point))
        return 0;
    const int at = screen_point.y - inside.top + m_scrolled;
    const auto row =
        std::ranges::find_if(m_rows, [at](const Row& one) { return at >= one.top && at < one.top + one.height; });
    return row == m_rows.end() ? int16_t(0) : int16_t(row - m_rows.begin() + 1);
}

void MenuPanel::Highlight(int16_t item)
{
    const MenuItem* wanted = menu_item(m_menu, item);
    if (!wanted || !can_be_chosen(*wanted)) // an empty menu has none
        item = 0;
    if (item == m_highlighted)
        return;
    m_highlighted = item;
    if (item) {
        const Row& row = m_rows[size_t(item) - 1];
        const int seen = Inside().bottom - Inside().top;
        m_scrolled = std::clamp(m_scrolled, std::max(0, row.top + row.height - seen), std::max(0, row.top));
    }
    Draw();
}

void MenuPanel::HighlightNext(int step)
{
    const auto count = int16_t(m_rows.size());
    int16_t item = m_highlighted ? m_highlighted : step > 0 ? int16_t(0) : int16_t(count + 1);
    for (int16_t tried = 0; tried < count; ++tried) {
        item = int16_t(item + step);
        item = item < 1 ? count : item > count ? int16_t(1) : item;
        if (can_be_chosen(*menu_item(m_menu, item))) {
            Highlight(item);
            return;
        }
    }
}

bool MenuPanel::HighlightByLetter(wchar_t letter)
{
    const auto count = int16_t(m_rows.size());
    for (int16_t step = 1; step <= count; ++step) {
        const auto number = int16_t((m_highlighted + step - 1) % count + 1);
        const MenuItem& item = *menu_item(m_menu, number);
        if (can_be_chosen(item) && !item.text.empty() && lower_case(item.text.front()) == lower_case(letter)) {
            Highlight(number);
            return true;
        }
    }
    return false;
}

void MenuPanel::Scroll(int pixels)
{
    const int most = std::max(0, Content() - int(Inside().bottom - Inside().top));
    const int wanted = std::clamp(m_scrolled + pixels, 0, most);
    if (std::exchange(m_scrolled, wanted) != wanted)
        Draw();
}

void MenuPanel::DrawRow(Graphics& graphics, const MenuItem& item, const RECT& place, bool highlighted) const
{
    if (item.IsLine()) {
        const int middle = (place.top + place.bottom) / 2;
        graphics.FillRect(
            {place.left + scaled(theme::padding), middle, place.right - scaled(theme::padding), middle + 1},
            theme::soft_border);
        return;
    }
    if (highlighted)
        graphics.FillRect(place, theme::accent);
    const uint32_t colour = !item.enabled ? theme::disabled_text : highlighted ? theme::accent_text : theme::text;
    if (item.IsChecked()) {
        const int side = scaled(theme::check_size);
        const int left = place.left + (scaled(kTickColumn) - side) / 2;
        const int top = (place.top + place.bottom - side) / 2;
        draw_tick(graphics, {left, top, left + side, top + side}, colour);
    }
    RECT text = place;
    text.left += scaled(kTickColumn);
    text.right -= scaled(kArrowColumn);
    graphics.DrawString(item.text, float_rect(text), colour, {Align::Near, Align::Centre, false, true, false});
    const std::wstring keys = shown_shortcut(item);
    if (!keys.empty())
        graphics.DrawString(keys, float_rect(text), item.enabled && !highlighted ? 0xFF5A5A5A : colour,
                            {Align::Far, Align::Centre, false, false, false});
    if (item.HasSubmenu())
        draw_arrow(graphics, {place.right - scaled(kArrowColumn), place.top, place.right, place.bottom},
                   Direction::Right, colour);
}

void MenuPanel::Draw()
{
    const Surface pixels = m_window.Pixels();
    const RECT panel = inset({0, 0, pixels.width, pixels.height}, scaled(kShadow));
    Graphics graphics(pixels);
    graphics.Clear(0);
    draw_shadow(graphics, panel);
    graphics.FillRect(panel, theme::field);
    graphics.FrameRect(panel, theme::border);

    const RECT inside = Inside();
    graphics.Save();
    graphics.Clip(inside);
    graphics.SetFont(menu_font());
    for (size_t index = 0; index < m_rows.size(); ++index) {
        const int top = inside.top + m_rows[index].top - m_scrolled;
        const RECT place = {inside.left, top, inside.right, top + m_rows[index].height};
        if (place.bottom > inside.top && place.top < inside.bottom)
            DrawRow(graphics, (*m_menu)->items->list[index], place, int16_t(index + 1) == m_highlighted);
    }
    graphics.Restore();

    // Arrows where there is more above or below
    const int height = scaled(kMargin) + scaled(theme::separator_height);
    const RECT above = {inside.left, panel.top + 1, inside.right, panel.top + height};
    const RECT below = {inside.left, panel.bottom - height, inside.right, panel.bottom - 1};
    const int hidden_below = Content() - m_scrolled - (inside.bottom - inside.top);
    for (const auto& [place, hidden, direction] :
         {std::tuple(above, m_scrolled, Direction::Up), std::tuple(below, hidden_below, Direction::Down)}) {
        if (hidden <= 0)
            continue;
        graphics.FillRect(place, theme::field);
        draw_arrow(graphics, place, direction, theme::text);
    }
    m_window.Changed(RECT{0, 0, pixels.width, pixels.height});
}
