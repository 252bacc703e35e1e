#include "tavolin/scripts/rect_mapping.h"

#include "bristlon/host/stroke.h"
#include "bristlon/shared/fixed_math.h"
#include "platform/toolbox/fixed.h"
#include "tavolin/document/frisket.h"

#include <algorithm>

namespace
{

constexpr int64_t one = 0x10000;

Fixed ratio(int destination, int source)
{
    return Fixed(std::clamp<int64_t>(destination * one / source, 1, INT32_MAX));
}

Fixed mapped(Fixed value, Fixed source, Fixed scale, Fixed destination)
{
    const int64_t result = (((int64_t(value) - source) * scale + one / 2) >> 16) + destination;
    return Fixed(std::clamp<int64_t>(result, INT32_MIN, INT32_MAX));
}

int16_t nearest_pixel(Fixed value)
{
    return int16_t(std::clamp<int64_t>((int64_t(value) + one / 2) >> 16, INT16_MIN, INT16_MAX));
}

int16_t scaled(int16_t length, Fixed scale)
{
    return int16_t(std::clamp<int64_t>((int64_t(length) * scale + one / 2) >> 16, INT16_MIN, INT16_MAX));
}

void scale_softness(frisket& path, Fixed scale)
{
    path.feather_radius = FixMul(path.feather_radius, scale);
    for (frisket& member : list_members<frisket>(path.children))
        scale_softness(member, scale);
}

} // namespace

RectMapping make_rect_mapping(const Rect& source, const Rect& destination)
{
    const int width = destination.right - destination.left, height = destination.bottom - destination.top;
    if (source.right <= source.left || source.bottom <= source.top || width <= 0 || height <= 0)
        return {};
    return {.active = true,
            .source_h = source.left * 65536,
            .source_v = source.top * 65536,
            .scale_h = ratio(width, source.right - source.left),
            .scale_v = ratio(height, source.bottom - source.top),
            .destination_h = destination.left * 65536,
            .destination_v = destination.top * 65536};
}

void rect_mapping_map_fixed_point(const RectMapping& mapping, TNxPoint& point)
{
    if (mapping.active)
        point = {mapped(point.x, mapping.source_h, mapping.scale_h, mapping.destination_h),
                 mapped(point.y, mapping.source_v, mapping.scale_v, mapping.destination_v)};
}

void rect_mapping_map_corner(const RectMapping& mapping, Point& corner)
{
    TNxPoint exact = {corner.h * 65536, corner.v * 65536};
    rect_mapping_map_fixed_point(mapping, exact);
    corner = {nearest_pixel(exact.y), nearest_pixel(exact.x)};
}

void rect_mapping_map_point(const RectMapping& mapping, Point& point)
{
    if (!mapping.active)
        return;
    rect_mapping_map_corner(mapping, point);
    point = {std::max<int16_t>(point.v, 0), std::max<int16_t>(point.h, 0)};
}

void rect_mapping_map_rect(const RectMapping& mapping, Rect& rect)
{
    Point corner = {rect.top, rect.left}, opposite = {rect.bottom, rect.right};
    rect_mapping_map_point(mapping, corner);
    rect_mapping_map_point(mapping, opposite);
    rect = {corner.v, corner.h, opposite.v, opposite.h};
}

int16_t rect_mapping_scale_width(const RectMapping& mapping, int16_t width)
{
    return mapping.active ? scaled(width, mapping.scale_h) : width;
}

int16_t rect_mapping_scale_height(const RectMapping& mapping, int16_t height)
{
    return mapping.active ? scaled(height, mapping.scale_v) : height;
}

void rect_mapping_map_brush_point(const RectMapping& mapping, BrushSavePnt& point)
{
    TNxPoint place = {point.x, point.y};
    rect_mapping_map_fixed_point(mapping, place);
    point.x = place.x;
    point.y = place.y;
}

void rect_mapping_map_double_point(const RectMapping& mapping, double& h, double& v)
{
    if (!mapping.active || !std::isfinite(h) || !std::isfinite(v))
        return;
    TNxPoint place = {nearest_fixed(h), nearest_fixed(v)};
    rect_mapping_map_fixed_point(mapping, place);
    h = place.x / double(one);
    v = place.y / double(one);
}

void rect_mapping_map_path(const RectMapping& mapping, frisket& path)
{
    if (!mapping.active)
        return;
    scale_softness(path, mapping.scale_h);
    frisket_apply_points(path, [&](TNxPoint& point) { rect_mapping_map_fixed_point(mapping, point); });
    frisket_compute_bounds(path);
}

void rect_mapping_map_frisket_list(const RectMapping& mapping, frisket_list& paths)
{
    for (frisket& path : list_members<frisket>(paths))
        rect_mapping_map_path(mapping, path);
}
