#include "tavolin/shapes/point_marquee.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/shapes/point_selection.h"
#include "tavolin/shapes/shape_hits.h"
#include "tavolin/upcalls/drawn_layers.h"

#include <algorithm>

namespace
{

constexpr Fixed quarter_pixel = 0x4000;

bool holds(const TNxRect& area, TNxPoint point)
{
    return point.x >= area.left && point.x <= area.right && point.y >= area.top && point.y <= area.bottom;
}

// Whether the corners of the area lie on both sides of the line, and the line reaches it.
bool meets(const TNxRect& area, TNxPoint a, TNxPoint b)
{
    if (std::max(a.x, b.x) < area.left || std::min(a.x, b.x) > area.right || std::max(a.y, b.y) < area.top ||
        std::min(a.y, b.y) > area.bottom)
        return false;
    const auto side = [&](TNxPoint corner) {
        return (double(b.x) - a.x) * (double(corner.y) - a.y) - (double(b.y) - a.y) * (double(corner.x) - a.x);
    };
    const double sides[] = {side(area.TopLeft()), side(area.TopRight()), side(area.BottomLeft()),
                            side(area.BottomRight())};
    return std::ranges::min(sides) <= 0 && std::ranges::max(sides) >= 0;
}

bool touches_segment(const TNxRect& area, const shape& outline, int index)
{
    const std::vector<CurveVertex> line = flatten_segment(outline_segment(outline, index), quarter_pixel);
    for (size_t i = 1; i < line.size(); ++i)
        if (meets(area, line[i - 1].point, line[i].point))
            return true;
    return false;
}

bool shape_touches_rect(const shape& layer, const TNxRect& area)
{
    bool found = false;
    for_each_outline(layer, [&](const shape& outline) {
        for (int i = 0; !found && i < segment_count(outline); ++i)
            found = touches_segment(area, outline, i);
        found |= outline.points.size() == 1 && holds(area, outline.points.front().anchor);
    });
    return found;
}

void shape_marquee_select_points(shape& outline, const TNxRect& area, bool toggle)
{
    for (int i = 0; i < int(outline.points.size()); ++i) {
        uint32_t& flags = outline.points[size_t(i)].flags;
        if (holds(area, outline.points[size_t(i)].anchor))
            pick_point(outline, i, toggle);
        if (i >= segment_count(outline) || !touches_segment(area, outline, i))
            continue;
        const bool takes_back = toggle && flags & point_flag::segment_selected;
        flags = takes_back ? flags & ~point_flag::segment_selected : flags | point_flag::segment_selected;
    }
}

template <class Pick>
void pick_touched(canvas& document, const TNxRect& area, const Pick& pick)
{
    for_each_shape_in(document, [&](shape& layer) {
        if (!can_be_hit(layer) || !shape_touches_rect(layer, area))
            return;
        pick(layer);
        note_layer_changed(&document, &layer);
    });
}

} // namespace

void marquee_select_points(canvas& document, const TNxRect& area, bool toggle)
{
    pick_touched(document, area, [&](shape& layer) {
        for_each_outline(layer, [&](shape& outline) { shape_marquee_select_points(outline, area, toggle); });
    });
}

void marquee_select_shapes(canvas& document, const TNxRect& area, bool toggle)
{
    pick_touched(document, area, [&](shape& layer) { shape_toggle_all_points(layer, toggle); });
}
