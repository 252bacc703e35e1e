#include "tavolin/document/guide_snapping.h"

#include "bristlon/shared/fixed_math.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/canvas_grid.h"
#include "tavolin/document/rects.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace
{

constexpr int reach = 6; // pixels of the window

bool snaps_to_guides(const canvas& document)
{
    return document.guides.shown && document.guides.snap;
}

// The first guide in reach wins, not the nearest.
bool snap_coordinate(const RulerGuides& guides, Fixed zoom, Fixed& place)
{
    for (const RulerGuide& guide : guides)
        if (std::abs(double(guide.position) - place) * zoom < reach * 65536.0 * 65536.0) {
            place = guide.position;
            return true;
        }
    return false;
}

int whole(Fixed position)
{
    return int((int64_t(position) + 0x8000) >> 16);
}

int snap_span(const RulerGuides& guides, Fixed zoom, int pointer, int length, int offset)
{
    const int first = pointer - offset, last = first + length;
    for (const RulerGuide& guide : guides) {
        const int line = whole(guide.position);
        const auto is_near = [&](int place) { return int64_t(std::abs(place - line)) * zoom < reach * 0x10000; };
        if (is_near(first))
            return line + offset;
        if (is_near(pointer))
            return line;
        if (is_near(last))
            return line - length + offset;
    }
    return pointer;
}

struct SnappedPlace {
    TNxPoint place;
    bool on_vertical = false, on_horizontal = false;
};

SnappedPlace snap(const canvas& document, TNxPoint place)
{
    SnappedPlace snapped = {place};
    if (!document.view || !snaps_to_guides(document))
        return snapped;
    const Fixed zoom = document.view_state.zoom;
    snapped.on_vertical = snap_coordinate(document.guides.vertical, zoom, snapped.place.x);
    snapped.on_horizontal = snap_coordinate(document.guides.horizontal, zoom, snapped.place.y);
    return snapped;
}

} // namespace

TNxPoint snap_point_to_guides(const canvas* document, Point window_point)
{
    return snap(*document, document->WindowToPictureFixed(window_point)).place;
}

TNxPoint snap_point_to_grid_or_guides(const canvas& document, Point window_point)
{
    TNxPoint place = document.WindowToPictureFixed(window_point);
    return snap_point_to_grid(place) ? place : snap_point_to_guides(&document, window_point);
}

HeldHandle::HeldHandle(const canvas& document, TNxPoint handle, Point pressed)
    : m_document(document), m_handle(handle), m_pressed(document.WindowToPictureFixed(pressed))
{
}

TNxPoint HeldHandle::PlaceAt(Point pointer) const
{
    const TNxPoint now = m_document.WindowToPictureFixed(pointer);
    const int64_t dx = int64_t(now.x) - m_pressed.x, dy = int64_t(now.y) - m_pressed.y;
    return snap(m_document, {fixed_sum(m_handle.x, dx), fixed_sum(m_handle.y, dy)}).place;
}

AreaCorner snapped_area_corner(const canvas& document, Point window_point)
{
    const SnappedPlace snapped = snap(document, document.WindowToPictureFixed(window_point));
    AreaCorner corner = {document.WindowToPicturePoint(window_point), snapped.on_vertical, snapped.on_horizontal};
    if (corner.on_vertical)
        corner.place.h = to_short(whole(snapped.place.x));
    if (corner.on_horizontal)
        corner.place.v = to_short(whole(snapped.place.y));
    return corner;
}

void end_area_at_lines(AreaCorner& a, AreaCorner& b, int pixel)
{
    AreaCorner &right = a.place.h > b.place.h ? a : b, &left = &right == &a ? b : a;
    if (right.on_vertical)
        right.place.h = to_short(std::max<int>(left.place.h, right.place.h - pixel));
    AreaCorner &lower = a.place.v > b.place.v ? a : b, &upper = &lower == &a ? b : a;
    if (lower.on_horizontal)
        lower.place.v = to_short(std::max<int>(upper.place.v, lower.place.v - pixel));
}

Point snap_moving_bounds_to_guides(const canvas& document, Point pointer, const Rect& bounds, Point offset)
{
    if (!snaps_to_guides(document))
        return pointer;
    const Fixed zoom = document.view_state.zoom;
    return {to_short(snap_span(document.guides.horizontal, zoom, pointer.v, rect_height(bounds), offset.v)),
            to_short(snap_span(document.guides.vertical, zoom, pointer.h, rect_width(bounds), offset.h))};
}
