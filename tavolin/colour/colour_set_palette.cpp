#include "tavolin/colour/colour_set_palette.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/colour/colour_set_commands.h"
#include "tavolin/interface/button_item.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/interface/possible_button.h"
#include "tavolin/interface/scroll_bar_item.h"

#include <algorithm>
#include <cstdlib>

namespace
{

constexpr int button_size = 28, usual_height = 210, least_height = 120, name_row = 20, name_square = 32;
constexpr int16_t palette_menu = 38;

std::wstring palette_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Color Set Palette", key);
}

int first_row = 0; // in sight

// How the squares stand in the list.
struct SquareGrid {
    explicit SquareGrid(const RECT& place) : place(place)
    {
        const ColorSet& set = color_set();
        const int inside = std::max(int(place.right - place.left) - 2, 1);
        if (set.NamesShown()) {
            width = inside;
            height = theme::scaled(name_row);
        } else {
            width = set.square_width > 0 ? theme::scaled(set.square_width) : inside;
            height = std::max(theme::scaled(set.square_height), 1);
            in_row = std::max(inside / std::max(width, 1), 1);
        }
        rows = (int(set.squares.size()) + in_row - 1) / in_row;
        seen = std::max(int(place.bottom - place.top - 2) / height, 1);
        if (const std::optional<int> wanted = square_to_reveal())
            first_row = std::clamp(first_row, *wanted / in_row - seen + 1, *wanted / in_row);
        first_row = std::clamp(first_row, 0, std::max(rows - seen, 0));
    }

    RECT PlaceOf(int index) const
    {
        const int left = place.left + 1 + index % in_row * width;
        const int top = place.top + 1 + (index / in_row - first_row) * height;
        return {left, top, left + width, top + height};
    }
    int At(Point point) const // -1: no square
    {
        const int column = (point.h - place.left - 1) / std::max(width, 1);
        const int row = (point.v - place.top - 1) / height + first_row;
        const int index = row * in_row + column;
        return column < in_row && size_t(index) < color_set().squares.size() ? index : -1;
    }

    RECT place;
    int width = 0, height = 0, in_row = 1, rows = 0, seen = 1;
};

// A click takes a colour, with Ctrl it puts the painter's there; a second click names it.
class CColorSetBuddy : public PaletteItem
{
public:
    CColorSetBuddy() : PaletteItem(objects::color_set_list) {}

    void Draw(Graphics& graphics) override
    {
        const RECT& place = Place();
        graphics.FillRect(place, theme::field);
        const SquareGrid grid(place);
        const int first = first_row * grid.in_row;
        const int end = std::min(first + (grid.seen + 1) * grid.in_row, int(color_set().squares.size()));
        for (int i = first; i < end; ++i)
            DrawSquare(graphics, color_set().squares[size_t(i)], grid.PlaceOf(i), i == selected_square());
        graphics.FrameRect(place, theme::border);
    }

    void Click(const EventRecord& event) override
    {
        const int index = SquareGrid(Place()).At(event.where);
        const bool second = IsSecondClick(event, index);
        select_square(index);
        if (index < 0)
            return;
        if (event.modifiers & cmdKey)
            return store_square(index);
        take_square(index);
        if (second)
            rename_color_set_entry(index);
    }

    void Scroll(int rows) override
    {
        first_row += rows; // drawing keeps it in range
        RedrawObjects(objects::color_set_list, true);
    }

    std::wstring HelpText() const override { return palette_text(L"Colors"); }
    std::wstring HelpTextAt(Point point) const override
    {
        const int index = SquareGrid(Place()).At(point);
        if (index < 0 || color_set().squares[size_t(index)].name.empty())
            return HelpText();
        return utf8_to_wide(color_set().squares[size_t(index)].name) + L"\n" + HelpText();
    }

private:
    static void DrawSquare(Graphics& graphics, const ColourSquare& square, const RECT& place, bool is_selected)
    {
        const int line = theme::scaled(1);
        RECT colour = place;
        if (color_set().NamesShown()) {
            colour.right = colour.left + theme::scaled(name_square);
            if (is_selected)
                graphics.FillRect(place, theme::accent);
            const int gap = theme::scaled(theme::padding);
            graphics.SetFont({{}, float(theme::scaled(theme::text_size))});
            graphics.DrawString(utf8_to_wide(square.name),
                                {float(colour.right + gap), float(place.top),
                                 float(place.right - colour.right - 2 * gap), float(place.bottom - place.top)},
                                is_selected ? theme::accent_text : theme::text,
                                {Align::Near, Align::Centre, false, true, false});
        }
        graphics.FillRect(colour, 0xFF000000 | square.rgb);
        if (square.hue > 0 || square.saturation > 0 || square.value > 0)
            DrawVariation(graphics, square, colour);
        if (color_set().GridShown()) {
            graphics.FillRect({colour.right - line, colour.top, colour.right, colour.bottom}, 0xFFFFFFFF);
            graphics.FillRect({colour.left, colour.bottom - line, colour.right, colour.bottom}, 0xFFFFFFFF);
        }
        if (is_selected) {
            const uint32_t sum = (square.rgb >> 16 & 0xFF) + (square.rgb >> 8 & 0xFF) + (square.rgb & 0xFF);
            graphics.FrameRect(colour, sum < 3 * 128 ? 0xFFE0E0E0 : 0xFF202020, 2 * line);
        }
    }

    // The same each time, so that nothing flickers.
    static void DrawVariation(Graphics& graphics, const ColourSquare& square, const RECT& place)
    {
        const int grain = theme::scaled(3);
        uint32_t seed = square.rgb;
        for (int top = place.top; top < place.bottom; top += grain)
            for (int left = place.left; left < place.right; left += grain)
                graphics.FillRect(
                    {left, top, std::min<int>(left + grain, place.right), std::min<int>(top + grain, place.bottom)},
                    0xFF000000 | varied_entry_color(square, seed));
    }

    bool IsSecondClick(const EventRecord& event, int index)
    {
        const bool second = index >= 0 && index == m_last_index && is_double_click(m_last_click, event);
        m_last_click = event;
        m_last_index = index;
        return second;
    }

    EventRecord m_last_click{};
    int m_last_index = -1;
};

class SquaresScrollBar : public ScrollBarItem
{
public:
    explicit SquaresScrollBar(const PaletteItem& list) : ScrollBarItem(objects::color_set_list), m_list(list) {}

protected:
    Range GetRange() const override
    {
        const SquareGrid grid(m_list.Place());
        return {grid.rows, grid.seen, first_row};
    }
    void MoveTo(int row) override
    {
        first_row = row;
        RedrawObjects(objects::color_set_list, true);
    }

private:
    const PaletteItem& m_list;
};

class LockButton : public ButtonItem
{
public:
    LockButton()
        : ButtonItem(
              "Locked", palette_text(L"Lock"), [](const EventRecord&) { toggle_color_set_lock(); },
              objects::color_set_lock)
    {
        SetState(color_set().locked);
    }
};

} // namespace

ColourSetPalette::ColourSetPalette() : ListPalette({usual_height, least_height, button_size, palette_menu})
{
    m_list = Add(std::make_unique<CColorSetBuddy>());
    m_scroll_bar = Add(std::make_unique<SquaresScrollBar>(*m_list));
    m_buttons.push_back(Add(std::make_unique<ButtonItem>("NewLayer", palette_text(L"Add"),
                                                         [](const EventRecord&) { add_current_color_to_set(); })));
    m_buttons.push_back(Add(std::make_unique<PossibleButton>(
        "DeleteLayer", palette_text(L"Delete"), [](const EventRecord&) { delete_selected_square(); },
        [] { return selected_square() >= 0; }, objects::color_set_list))); // drawn anew with the squares
    m_buttons.push_back(Add(
        std::make_unique<ButtonItem>("Magnifier", palette_text(L"Find"), [](const EventRecord&) { find_color(); })));
    m_buttons.push_back(Add(std::make_unique<LockButton>()));
}
