#include "tavolin/shapes/frisket_rendering.h"

#include "riplib/picture_database.h"
#include "tavolin/base/binding/data_source.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/picture.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/box_blur.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/shapes/frisket_curves.h"
#include "tavolin/shapes/polygon_coverage.h"

#include <algorithm>
#include <vector>

namespace
{

constexpr uint8_t protected_value = 255;
constexpr Fixed largest_feather = 1000 * 0x10000;

DataBinding::DataSource<bool>& smooth_edges()
{
    // Like all named sources it ends with the program, after everybody who could still ask.
    static auto* const smooth = new DataBinding::DataSource<bool>("Daubery/Selections/AntiAlias", true, true);
    return *smooth;
}

Rect united_areas(const Rect& a, const Rect& b)
{
    return is_empty_rect(a) ? b : is_empty_rect(b) ? a : united_rects(a, b);
}

// What a partly covered pixel leaves of the mask, of 255.
int remainder(int samples, bool smooth)
{
    constexpr int most_of_pixel = 9;
    if (samples >= samples_of_pixel || (!smooth && samples >= most_of_pixel))
        return 0;
    return smooth ? 255 - samples * 16 : 255;
}

uint8_t covered_value(uint8_t mask, int remainder, bool inverted)
{
    const int value = inverted ? 255 - mask : mask;
    const int left = (value * remainder + 127) / 255;
    return uint8_t(inverted ? 255 - left : left);
}

// Changes the mask of some neighbouring pixels.
template <class Change>
void change_mask(picture& holder, int row, int left, size_t count, const Change& change)
{
    std::vector<uint32_t> pixels(count);
    holder.pixels->pb_get(row, left, int(count), pixels.data());
    for (size_t i = 0; i < count; ++i)
        pixels[i] = uint32_t(change(i, uint8_t(pixels[i] >> 24))) << 24;
    holder.pixels->pb_put_alpha(row, left, int(count), pixels.data());
}

Rect render_sharp(picture& holder, const frisket& path)
{
    const bool smooth = selection_edges_are_smooth(), inverted = path.flags & frisket_flag::inverted;
    Rect changed = {};
    cover_pixels(path, holder.Whole(), [&](int row, int left, std::span<const uint16_t> samples) {
        change_mask(holder, row, left, samples.size(), [&](size_t i, uint8_t mask) {
            return covered_value(mask, remainder(samples[i], smooth), inverted);
        });
        changed =
            united_areas(changed, {int16_t(row), int16_t(left), int16_t(row + 1), int16_t(left + int(samples.size()))});
    });
    return changed;
}

// Softened apart, and then laid over what is there.
Rect render_frisket_feathered(picture& holder, const frisket& path)
{
    const Fixed radius = std::min(path.feather_radius, largest_feather);
    const Rect outline = frisket_pixels(path);
    // What lies far outside of the picture does not matter.
    const Rect reach = common_rect(box_blur_reach(outline, radius), box_blur_reach(holder.Whole(), radius));
    const Rect changed = common_rect(reach, holder.Whole());
    if (is_empty_rect(changed))
        return {};
    const bool smooth = selection_edges_are_smooth(), inverted = path.flags & frisket_flag::inverted;
    byte_area scratch(reach, protected_value);
    cover_pixels(path, reach, [&](int row, int left, std::span<const uint16_t> samples) {
        uint8_t* const values = scratch.Row(row) + (left - reach.left);
        for (size_t i = 0; i < samples.size(); ++i)
            values[i] = uint8_t(remainder(samples[i], smooth));
    });
    box_blur(scratch, outline, radius);
    for (int row = changed.top; row < changed.bottom; ++row) {
        const uint8_t* const values = scratch.Row(row) + (changed.left - reach.left);
        change_mask(holder, row, changed.left, size_t(rect_width(changed)), [&](size_t i, uint8_t mask) {
            const int covered = 255 - values[i];
            return uint8_t(inverted ? mask + covered * (255 - mask) / 255 : mask - covered * mask / 255);
        });
    }
    return changed;
}

} // namespace

Rect frisket_pixels(const frisket& path)
{
    const auto pixel = [](int32_t value, int32_t rounding) { return to_short((int64_t(value) + rounding) >> 16); };
    const TNxRect& bounds = path.bounds;
    return {pixel(bounds.top, 0), pixel(bounds.left, 0), pixel(bounds.bottom, 0xFFFF), pixel(bounds.right, 0xFFFF)};
}

bool selection_edges_are_smooth()
{
    return smooth_edges().GetValue();
}

void set_selection_edges_smooth(bool smooth)
{
    smooth_edges().SetValue(smooth);
    SetObjectsShortValue(objects::selection_edges, smooth, true);
}

Rect render_frisket(picture& holder, const frisket& path)
{
    if (path.flags & frisket_flag::control_points) {
        const owned_frisket polygon(frisket_clone(path));
        points_from_control_points(*polygon);
        polygon->flags &= uint16_t(~frisket_flag::control_points);
        frisket_compute_bounds(*polygon);
        return render_frisket(holder, *polygon);
    }
    return path.feather_radius >= 0x10000 ? render_frisket_feathered(holder, path) : render_sharp(holder, path);
}

Rect render_friskets_to_mask(picture& holder, const ListLink& friskets)
{
    Rect changed = {};
    for (const frisket& path : list_members<frisket>(friskets)) {
        if (path.group)
            changed = united_areas(changed, render_friskets_to_mask(holder, path.children));
        else if (path.flags & frisket_flag::active && !(path.flags & frisket_flag::doomed))
            changed = united_areas(changed, render_frisket(holder, path));
    }
    return changed;
}
