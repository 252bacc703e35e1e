#include "tavolin/colour/colour_set.h"

#include "bristlon/host/color_set_entry.h"
#include "bristlon/shared/pixels.h"
#include "platform/toolbox/memory.h"
#include "tavolin/colour/told_colours.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>

namespace
{

int distance(uint32_t a, uint32_t b)
{
    const int r = red_of(a) - red_of(b), g = green_of(a) - green_of(b), bl = blue_of(a) - blue_of(b);
    return r * r + g * g + bl * bl;
}

std::array<int, 3> sorting_key(const ColourSquare& square, ColourOrder order)
{
    const uint32_t hls = rgb_to_hls(square.rgb);
    const int hue = int(hls >> 24), saturation = int(hls >> 16 & 0xFF), lightness = int(hls >> 8 & 0xFF);
    const int luminance = 30 * red_of(square.rgb) + 59 * green_of(square.rgb) + 11 * blue_of(square.rgb);
    switch (order) {
    case ColourOrder::HueFirst:
        return {hue, luminance, lightness};
    case ColourOrder::LightFirst:
        return {luminance, hue, saturation};
    case ColourOrder::SaturationFirst:
        return {saturation, hue, luminance};
    case ColourOrder::Saved:
        break;
    }
    return {square.order, 0, 0};
}

} // namespace

uint32_t varied_entry_color(const ColourSquare& square, uint32_t& seed)
{
    const uint32_t hls = rgb_to_hls(square.rgb);
    const auto vary = [&seed](double part, Fixed by) {
        if (by <= 0)
            return part;
        seed = seed * 1664525 + 1013904223;
        return part + (2 * (seed >> 16) / 65536.0 - 1) * by / 65536.0;
    };
    const auto byte = [](double part) { return uint32_t(std::lround(std::clamp(part, 0.0, 1.0) * 255)); };
    const double hue = vary((hls >> 24) / 256.0, square.hue);
    const uint32_t saturation = byte(vary((hls >> 16 & 0xFF) / 255.0, square.saturation)),
                   lightness = byte(vary((hls >> 8 & 0xFF) / 255.0, square.value));
    return hls_to_rgb(uint32_t(std::lround((hue - std::floor(hue)) * 256)) << 24 | saturation << 16 | lightness << 8) &
           0xFFFFFF;
}

int ColorSet::IndexOf(uint32_t rgb) const
{
    const auto found = std::ranges::find(squares, rgb & 0xFFFFFF, &ColourSquare::rgb);
    return found == squares.end() ? -1 : int(found - squares.begin());
}

int ColorSet::Nearest(uint32_t rgb) const
{
    const auto found = std::ranges::min_element(squares, {}, [rgb](const auto& one) { return distance(one.rgb, rgb); });
    return found == squares.end() ? -1 : int(found - squares.begin());
}

int ColorSet::Named(const std::string& part) const
{
    int found = -1;
    for (size_t i = 0; i < squares.size(); ++i)
        if (squares[i].name.find(part) != std::string::npos &&
            (found < 0 || squares[i].name.size() < squares[size_t(found)].name.size()))
            found = int(i);
    return found;
}

void ColorSet::Sort(ColourOrder order)
{
    sort_type = order;
    std::ranges::stable_sort(squares, {}, [order](const ColourSquare& square) { return sorting_key(square, order); });
}

void ColorSet::FitLayout()
{
    const int count = int(squares.size());
    if (rows == 1 && cols >= count - 1)
        cols = std::max(count, 1);
    else if (cols == 1 && rows >= count - 1)
        rows = std::max(count, 1);
    else if (int64_t(rows) * cols < count)
        rows = (count + cols - 1) / cols;
}

ColorSet& color_set()
{
    static ColorSet set;
    return set;
}

void hand_to_brushes(const ColorSet& set)
{
    CurrentColourSet& shared = current_colour_set();
    shared.count = 0;
    if (shared.entries)
        DisposeHandle(shared.entries);
    shared.entries = NewHandle(int32_t(set.squares.size() * sizeof(ColorSetEntry)));
    if (!shared.entries)
        return;
    auto* entry = reinterpret_cast<ColorSetEntry*>(*shared.entries);
    for (const ColourSquare& square : set.squares)
        *entry++ = {square.order, square.rgb, square.second_rgb, 0, square.hue, square.saturation, square.value};
    shared.count = int16_t(set.squares.size());
}

void show_color_set_layout()
{
    const ColorSet& set = color_set();
    for (const auto& [object, value] : {std::pair{objects::color_set_columns, set.cols},
                                        {objects::color_set_rows, set.rows},
                                        {objects::color_set_sort_type, int(set.sort_type)},
                                        {objects::color_set_square_height, set.square_height},
                                        {objects::color_set_square_width, set.square_width}}) {
        SetObjectsShortValue(object, int16_t(value), true);
        EnableObjects(!set.locked, object, true);
    }
    for (const auto& [object, on] : {std::pair{objects::color_set_display_grid, set.GridShown()},
                                     {objects::color_set_display_text, set.NamesShown()}}) {
        SetObjectsState(object, on, true);
        EnableObjects(!set.locked, object, true);
    }
    SetObjectsState(objects::color_set_lock, set.locked, true);
}

void color_set_changed()
{
    color_set().modified = true;
    hand_to_brushes(painted_color_set());
    show_color_set_layout();
    RedrawObjects(objects::color_set_list, true);
}

void use_color_set(ColorSet set)
{
    color_set() = std::move(set);
    hand_to_brushes(painted_color_set());
    show_color_set_layout();
    RedrawObjects(objects::color_set_list, true);
}

CurrentColourSet& current_colour_set()
{
    static CurrentColourSet set;
    return set;
}
