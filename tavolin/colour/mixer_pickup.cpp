#include "tavolin/colour/mixer_pickup.h"

#include "bristlon/dynamic/dynamic_brushes.h"
#include "bristlon/shared/value_noise.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/colour/mixer_pad.h"
#include "tavolin/colour/mixer_pixels.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <utility>

namespace
{

constexpr int grid_side = bristle_count;

MixerPaint& pickup()
{
    static MixerPaint held;
    return held;
}

bool has_changed = false;

void load_brush()
{
    bristlon::reload_dynamic_brush(current_colors().main.chosen);
}

uint32_t mean_colour(std::span<const uint32_t> colours)
{
    uint32_t mean = 0;
    for (const int shift : {0, 8, 16, 24}) {
        uint32_t sum = 0;
        for (const uint32_t colour : colours)
            sum += colour >> shift & 0xFF;
        mean |= (sum + uint32_t(colours.size()) / 2) / uint32_t(colours.size()) << shift;
    }
    return mean;
}

// A way through the middle of the grid that wavers; where it leaves the middle, what lies between counts too.
void build_sample_strip()
{
    constexpr int middle = grid_side / 2, straight = 6;
    for (int k = 0; k < grid_side; ++k) {
        const int place = int(std::lround(float(bristlon::value_noise(k * 65535)) * 50 / 65535)) + middle / 2;
        const int away = std::abs(place - middle);
        const BristleColours& column = pickup().grid[size_t(k)];
        const int first = place <= middle ? place : place - away + 1;
        pickup().strip[size_t(k)] = away < straight
                                        ? column[size_t(place)]
                                        : mean_colour(std::span(column).subspan(size_t(first), size_t(away)));
    }
    pickup().has_strip = true;
    load_brush();
}

PaintCorners corners_on_pad(int x, int y)
{
    const CColorMixerPad& pad = CColorMixerPad::Instance();
    const auto inside = [](int place) { return std::clamp(place, 0, mixer_side - 1); };
    const int left = inside(x), top = inside(y), right = inside(left + 1), bottom = inside(top + 1);
    return {pad.PixelAt(left, top), pad.PixelAt(right, top), pad.PixelAt(left, bottom), pad.PixelAt(right, bottom)};
}

} // namespace

const MixerPaint& mixer_paint()
{
    return pickup();
}

void set_mixer_paint(const MixerPaint& paint)
{
    pickup() = paint;
    has_changed = true;
    load_brush();
}

bool take_mixer_change()
{
    return std::exchange(has_changed, false);
}

void mixer_colours_off()
{
    has_changed = has_changed || pickup().has_strip || pickup().has_grid;
    pickup().has_strip = pickup().has_grid = false;
}

bool mixer_colours_get(void* first_copy, void* second_copy, uint8_t* flag)
{
    if (!pickup().has_strip || !first_copy || !second_copy)
        return false;
    std::memcpy(first_copy, pickup().strip.data(), sizeof pickup().strip);
    std::memcpy(second_copy, pickup().strip.data(), sizeof pickup().strip);
    if (flag)
        *flag = pickup().reversed;
    return true;
}

void mixer_colours_put(const void* colours, uint8_t flag)
{
    if (!pickup().dirty_brush || !colours)
        return;
    std::memcpy(pickup().strip.data(), colours, sizeof pickup().strip);
    pickup().has_strip = true;
    pickup().reversed = flag != 0;
}

void mixer_colours_grid(const uint32_t* colours)
{
    if (!colours)
        return;
    for (size_t x = 0; x < grid_side; ++x)
        for (size_t y = 0; y < grid_side; ++y)
            pickup().grid[x][y] = 0xFF000000 | colours[y * (x + 1)];
    pickup().has_grid = true;
    if (pickup().dirty_brush)
        build_sample_strip();
}

bool mixer_colours_active()
{
    return pickup().has_grid;
}

uint32_t mixer_colour_at(float u, float v)
{
    const float across = (u + 1) / 2, down = (v + 1) / 2;
    const auto inside = [](int place) { return size_t(std::clamp(place, 0, grid_side - 1)); };
    const int x = int(std::floor(across * (grid_side - 1))), y = int(std::floor(down * (grid_side - 1)));
    const auto& grid = pickup().grid;
    const BristleColours &left = grid[inside(x)], &right = grid[inside(x + 1)];
    return bilinear_sample({left[inside(y)], right[inside(y)], left[inside(y + 1)], right[inside(y + 1)]}, across,
                           down);
}

bool mixer_strip(BristleColours& colours, bool& reversed)
{
    if (!pickup().has_strip)
        return false;
    colours = pickup().strip;
    reversed = pickup().reversed;
    return true;
}

void sample_pad_grid(FloatPoint centre, float radius)
{
    if (!CColorMixerPad::Instance().Create())
        return;
    constexpr int middle = grid_side / 2;
    for (int column = 0; column < grid_side; ++column)
        for (int row = 0; row < grid_side; ++row) {
            const float x = centre.x + radius * float(column - middle) / middle;
            const float y = centre.y + radius * float(row - middle) / middle;
            pickup().grid[size_t(column)][size_t(row)] = bilinear_sample(
                corners_on_pad(int(std::floor(x)), int(std::floor(y))), x - std::floor(x), y - std::floor(y));
        }
    pickup().has_grid = has_changed = true;
    build_sample_strip();
}

void publish_bristles(const BristleColours& colours, bool reversed, FloatPoint direction)
{
    pickup().strip = colours;
    pickup().has_strip = true;
    pickup().reversed = reversed;
    const bool level = std::abs(direction.y) < std::abs(direction.x);
    const float way = level ? direction.x : direction.y;
    BristleColours across = colours;
    if (reversed ? way >= 0 : way < 0)
        std::ranges::reverse(across);
    for (size_t column = 0; column < grid_side; ++column) {
        if (level)
            pickup().grid[column] = across;
        else
            pickup().grid[column].fill(across[column]);
    }
    pickup().has_grid = has_changed = true;
    load_brush();
}

bool dirty_brush_mode()
{
    return pickup().dirty_brush;
}

void toggle_dirty_brush()
{
    pickup().dirty_brush = !pickup().dirty_brush;
    has_changed = true;
}
