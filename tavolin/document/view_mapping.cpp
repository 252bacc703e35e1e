#include "tavolin/document/view_mapping.h"

#include "platform/toolbox/fixed.h"
#include "tavolin/document/rects.h"

#include <algorithm>

namespace
{

TNxPoint fixed_point(Point point)
{
    return {point.h * 65536, point.v * 65536};
}

int16_t whole(int64_t value)
{
    return int16_t(std::clamp<int64_t>((value + 15) >> 16, -32768, 32767));
}

Point whole_point(TNxPoint point)
{
    return {whole(point.y), whole(point.x)};
}

TNxPoint mapped(const FixedAffineMap& map, TNxPoint point)
{
    map.MapPoint(point);
    return point;
}

ViewCorners mapped_corners(const FixedAffineMap& map, const Rect& rect)
{
    return {mapped(map, fixed_point({rect.top, rect.left})), mapped(map, fixed_point({rect.top, rect.right})),
            mapped(map, fixed_point({rect.bottom, rect.left})), mapped(map, fixed_point({rect.bottom, rect.right}))};
}

} // namespace

void set_view_mapping(ViewMapping& mapping, TNxPoint picture_centre, TNxPoint window_centre, Fixed zoom,
                      const ViewMatrix& matrix)
{
    mapping.picture_to_window.Set(FixMul(matrix.m0, zoom), FixMul(matrix.m2, zoom), FixMul(matrix.m1, zoom),
                                  FixMul(matrix.m3, zoom), window_centre.x, window_centre.y, picture_centre.x,
                                  picture_centre.y);
    mapping.window_to_picture.Set(FixDiv(matrix.m0, zoom), FixDiv(matrix.m1, zoom), FixDiv(matrix.m2, zoom),
                                  FixDiv(matrix.m3, zoom), picture_centre.x, picture_centre.y, window_centre.x,
                                  window_centre.y);
}

TNxPoint view_picture_fixed_to_window_fixed(const ViewMapping& mapping, TNxPoint point)
{
    return mapped(mapping.picture_to_window, point);
}

TNxPoint view_picture_vector_to_window(const ViewMapping& mapping, TNxPoint vector)
{
    mapping.picture_to_window.MapVector(vector);
    return vector;
}

TNxPoint view_picture_point_to_window_fixed(const ViewMapping& mapping, Point point)
{
    return mapped(mapping.picture_to_window, fixed_point(point));
}

Point view_picture_fixed_to_window_point(const ViewMapping& mapping, TNxPoint point)
{
    return whole_point(mapped(mapping.picture_to_window, point));
}

Point view_picture_point_to_window_point(const ViewMapping& mapping, Point point)
{
    return whole_point(mapped(mapping.picture_to_window, fixed_point(point)));
}

ViewCorners view_picture_rect_to_window_corners(const ViewMapping& mapping, const Rect& rect)
{
    return mapped_corners(mapping.picture_to_window, rect);
}

Rect view_picture_rect_to_window_rect(const ViewMapping& mapping, const Rect& rect)
{
    return picture_quad_bounds(mapped_corners(mapping.picture_to_window, rect));
}

TNxPoint view_window_fixed_to_picture_fixed(const ViewMapping& mapping, TNxPoint point)
{
    return mapped(mapping.window_to_picture, point);
}

TNxPoint view_window_vector_to_picture(const ViewMapping& mapping, TNxPoint vector)
{
    mapping.window_to_picture.MapVector(vector);
    return vector;
}

TNxPoint view_window_point_to_picture_fixed(const ViewMapping& mapping, Point point)
{
    return mapped(mapping.window_to_picture, fixed_point(point));
}

Point view_window_point_to_picture_point(const ViewMapping& mapping, Point point)
{
    return whole_point(mapped(mapping.window_to_picture, fixed_point(point)));
}

ViewCorners view_window_rect_to_picture_corners(const ViewMapping& mapping, const Rect& rect)
{
    return mapped_corners(mapping.window_to_picture, rect);
}

Rect view_window_rect_to_picture_rect(const ViewMapping& mapping, const Rect& rect)
{
    return picture_quad_bounds(mapped_corners(mapping.window_to_picture, rect));
}

Rect view_shown_part(const ViewMapping& mapping, const Rect& window_rect, const Rect& picture)
{
    return common_rect(widened_rect(view_window_rect_to_picture_rect(mapping, window_rect), 1), picture);
}

TNxRect quad_bounds_fixed(const ViewCorners& corners)
{
    TNxRect bounds(corners[0], corners[0]);
    for (const TNxPoint& corner : corners)
        extend_rect_by_point(bounds, corner);
    return bounds;
}

Rect picture_quad_bounds(const ViewCorners& corners)
{
    const TNxRect bounds = quad_bounds_fixed(corners);
    return {whole(bounds.top), whole(bounds.left), whole(bounds.bottom + 65536LL), whole(bounds.right + 65536LL)};
}
