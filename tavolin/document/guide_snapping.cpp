#include "tavolin/document/guide_snapping.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/rects.h"
#include "tavolin/upcalls/document_mouse_event.h"

#include <cmath>
#include <cstdlib>

namespace
{

constexpr int reach = 6;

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

int snap_span(const RulerGuides& guides, int pointer, int length, int offset)
{
    const int first = pointer - offset, last = first + length;
    for (const RulerGuide& guide : guides) {
        const int line = int((int64_t(guide.position) + 0x8000) >> 16);
        const auto is_near = [line](int place) { return std::abs(place - line) < reach; };
        if (is_near(first))
            return line + offset;
        if (is_near(pointer))
            return line;
        if (is_near(last))
            return line - length + offset;
    }
    return pointer;
}

} // namespace

Point snap_point_to_guides(canvas* document, Point window_point)
{
    if (!document->view || !snaps_to_guides(*document))
        return window_point;
    TNxPoint place = document->WindowToPictureFixed(window_point);
    const Fixed zoom = document->view_state.zoom;
    const bool across = snap_coordinate(document->guides.vertical, zoom, place.x);
    const bool down = snap_coordinate(document->guides.horizontal, zoom, place.y);
    return across || down ? document->PictureFixedToWindowPoint(place) : window_point;
}

Point snapped_picture_point(const DocMouseEvent& event)
{
    const Point in_window = event.WindowPoint(), snapped = snap_point_to_guides(event.picture, in_window);
    return snapped == in_window ? event.PicturePoint() : event.picture->WindowToPicturePoint(snapped);
}

Point snap_moving_bounds_to_guides(const canvas& document, Point pointer, const Rect& bounds, Point offset)
{
    if (!snaps_to_guides(document))
        return pointer;
    return {to_short(snap_span(document.guides.horizontal, pointer.v, rect_height(bounds), offset.v)),
            to_short(snap_span(document.guides.vertical, pointer.h, rect_width(bounds), offset.h))};
}
