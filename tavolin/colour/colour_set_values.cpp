#include "tavolin/colour/colour_set_commands.h"
#include "tavolin/interface/value_commands.h"
#include "tavolin/upcalls/palettes.h"

#include <algorithm>

// What buttons and controls of palettes set in the colour set.

namespace
{

template <bool (*is_on)(), void (*toggle)()>
void set_switch(const palette_obj& sender)
{
    if (sender.GetState() != is_on())
        toggle();
}

bool set_is_locked()
{
    return color_set().locked;
}
bool grid_is_on()
{
    return color_set().GridShown();
}
bool names_are_on()
{
    return color_set().NamesShown();
}

int one_more(int value)
{
    return value + 1;
}
int one_less(int value)
{
    return value - 1;
}
int twice(int value)
{
    return 2 * value;
}
int half(int value)
{
    return value / 2;
}

constexpr int longest_side = 256, most_in_row = 1024;

template <int ColorSet::*field, int most, int (*change)(int)>
void change_layout(const palette_obj&)
{
    if (!may_edit_color_set())
        return;
    int& value = color_set().*field;
    value = std::clamp(change(value), 1, std::max(most, value));
    show_squares_from_the_top();
    color_set_changed();
}

template <int (*change)(int)>
constexpr auto change_width = change_layout<&ColorSet::square_width, longest_side, change>;
template <int (*change)(int)>
constexpr auto change_height = change_layout<&ColorSet::square_height, longest_side, change>;
template <int (*change)(int)>
constexpr auto change_columns = change_layout<&ColorSet::cols, most_in_row, change>;
template <int (*change)(int)>
constexpr auto change_rows = change_layout<&ColorSet::rows, most_in_row, change>;

const ValueCommands values = {
    {92, nullptr, change_columns<one_less>},
    {93, nullptr, change_rows<one_less>},
    {94, nullptr, change_height<one_less>},
    {95, nullptr, change_width<one_less>},
    {97, nullptr, [](const palette_obj&) { delete_selected_square(); }},
    {109, nullptr, change_columns<twice>},
    {110, nullptr, change_rows<twice>},
    {111, nullptr, change_height<twice>},
    {112, nullptr, change_width<twice>},
    {154, nullptr, change_columns<half>},
    {155, nullptr, change_rows<half>},
    {156, nullptr, change_height<half>},
    {157, nullptr, change_width<half>},
    {162, nullptr, change_columns<one_more>},
    {163, nullptr, change_rows<one_more>},
    {164, nullptr, change_height<one_more>},
    {165, nullptr, change_width<one_more>},
    {359, holds_short, [](const palette_obj& sender) { sort_color_set(ColourOrder(sender.GetShortValue())); }},
    {529, holds_state, set_switch<set_is_locked, toggle_color_set_lock>},
    {530, nullptr,
     [](const palette_obj&) { show_palette(PaletteId::ColourSet, !is_palette_shown(PaletteId::ColourSet)); }},
    {537, holds_state, set_switch<grid_is_on, toggle_color_set_grid>},
    {538, holds_state, set_switch<names_are_on, toggle_color_set_names>},
};

} // namespace
