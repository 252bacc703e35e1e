#include "tavolin/shapes/frisket_rendering.h"

#include "riplib/picture_database.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/picture.h"
#include "tavolin/document/pixels/box_blur.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/row_bands.h"
#include "tavolin/document/selection_edges.h"
#include "tavolin/shapes/frisket_curves.h"
#include "tavolin/shapes/frisket_picking.h"
#include "tavolin/shapes/polygon_coverage.h"

#include <algorithm>
#include <numeric>
#include <span>
#include <vector>

namespace
{

constexpr uint8_t protected_value = 255;
constexpr Fixed largest_feather = 1000 * 0x10000;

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

Rect render_sharp(picture& holder, const frisket& path, const Rect& area, bool smooth)
{
    const bool inverted = path.flags & frisket_flag::inverted;
    Rect changed = {};
    cover_pixels(path, area, [&](int row, int left, std::span<const uint16_t> samples) {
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
    ByteArea scratch(reach, protected_value);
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

// Paths with curves lend a polygon.
class PathToRender
{
public:
    explicit PathToRender(const frisket& path) : m_path(&path)
    {
        if (path.flags & frisket_flag::control_points) {
            m_polygon.reset(frisket_clone(path));
            points_from_control_points(*m_polygon);
            m_polygon->flags &= uint16_t(~frisket_flag::control_points);
            frisket_compute_bounds(*m_polygon);
            m_path = m_polygon.get();
        }
        NoteRows(*m_path);
    }

    const frisket& Path() const { return *m_path; }
    bool IsSharp() const { return m_path->feather_radius < 0x10000; }
    int Top() const { return m_top >> 16; }
    int Bottom() const { return (m_bottom >> 16) + 1; }

private:
    void NoteRows(const frisket& path)
    {
        for (const TNxPoint& point : path.points) {
            m_top = std::min(m_top, point.y);
            m_bottom = std::max(m_bottom, point.y);
        }
        for (const frisket& hole : list_members<frisket>(path.children))
            NoteRows(hole);
    }

    const frisket* m_path;
    OwnedFrisket m_polygon;
    int32_t m_top = INT32_MAX, m_bottom = INT32_MIN;
};

using PathsToRender = std::span<const PathToRender>;

// Each thread lays all of them over its own rows, in their order.
Rect render_all_sharp(picture& holder, PathsToRender paths)
{
    Rect whole = holder.Whole();
    whole.top = to_short(std::max<int>(whole.top, std::ranges::min_element(paths, {}, &PathToRender::Top)->Top()));
    whole.bottom =
        to_short(std::min<int>(whole.bottom, std::ranges::max_element(paths, {}, &PathToRender::Bottom)->Bottom()));
    const bool smooth = selection_edges_are_smooth();
    const RowBands bands(whole);
    std::vector<Rect> changed(bands.Count());
    bands.ForEach([&](size_t band, int first, int end) {
        const Rect area = {int16_t(first), whole.left, int16_t(end), whole.right};
        for (const PathToRender& path : paths)
            if (path.Top() < end && path.Bottom() > first)
                changed[band] = united_areas(changed[band], render_sharp(holder, path.Path(), area, smooth));
    });
    return std::accumulate(changed.begin(), changed.end(), Rect{}, united_areas);
}

Rect render_paths(picture& holder, PathsToRender paths)
{
    Rect changed = {};
    while (!paths.empty()) {
        const auto sharp = size_t(std::ranges::find_if_not(paths, &PathToRender::IsSharp) - paths.begin());
        if (sharp > 0)
            changed = united_areas(changed, render_all_sharp(holder, paths.first(sharp)));
        if (sharp < paths.size())
            changed = united_areas(changed, render_frisket_feathered(holder, paths[sharp].Path()));
        paths = paths.subspan(std::min(sharp + 1, paths.size()));
    }
    return changed;
}

} // namespace

Rect render_frisket(picture& holder, const frisket& path)
{
    const PathToRender alone(path);
    return render_paths(holder, {&alone, 1});
}

Rect render_friskets_to_mask(picture& holder, const ListLink& friskets)
{
    std::vector<PathToRender> paths;
    for (const frisket* const path : selecting_friskets(friskets))
        paths.emplace_back(*path);
    return render_paths(holder, paths);
}

Rect frisket_pixels(const frisket& path)
{
    return pixels_around(path.bounds);
}
