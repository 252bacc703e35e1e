#include "bristlon/store/clone_mapping.h"

#include "bristlon/engine/state.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/store/clone.h"

#include <algorithm>
#include <cmath>

using namespace bristlon;

namespace bristlon
{

CloneMapping clone_mapping;

PlanePoint CloneMapping::ThroughQuads(PlanePoint point) const
{
    const bool tiles = variant().clone_flags & CloneFlags::Clone4PtTiling;
    switch (variant().clone_type) {
    case CloneType::BilinearClone4: {
        const PlanePoint unit = destination_patch.Unit(point);
        return source_patch.At(tiles ? wrap_unit(unit) : unit);
    }
    case CloneType::PerspectiveClone4: {
        const PlanePoint unit = from_destination(point);
        return to_source(tiles ? wrap_unit(unit) : unit);
    }
    default:
        return point;
    }
}

} // namespace bristlon

namespace
{

PlanePoint source_point(int i)
{
    return {double(context.clone_src_h[i]), double(context.clone_src_v[i])};
}

PlanePoint destination_point(int i)
{
    return {double(context.clone_dst_h[i]), double(context.clone_dst_v[i])};
}

Corners corners_of(const double (*points)[2])
{
    Corners corners;
    for (size_t i = 0; i < corners.size(); ++i)
        corners[i] = {points[i][0], points[i][1]};
    return corners;
}

double length_of(PlanePoint vector)
{
    constexpr double least = 0.01;
    const double length = vector.Length();
    return length < least ? 1 : length;
}

PlanePoint quarter_turn(PlanePoint vector)
{
    return {vector.y, -vector.x};
}

void set_offset(int h, int v)
{
    *context.clone_offset_h = *context.clone_base_offset_h = int16_t(h);
    *context.clone_offset_v = *context.clone_base_offset_v = int16_t(v);
}

// Turns `from` into `to` about the first pair of points; the second pair gives their directions.
AffineMap similarity(PlanePoint from, PlanePoint to, bool mirrored = false)
{
    const PlanePoint start = destination_point(0), source = source_point(0);
    const PlanePoint side = mirrored ? -1 * quarter_turn(from) : quarter_turn(from);
    return AffineMap::FromPoints({start, start + from, start + side}, {source, source + to, source + quarter_turn(to)});
}

AffineMap scaling(double factor)
{
    const PlanePoint origin = source_point(0) - factor * destination_point(0);
    return {{factor, 0, 0, factor, origin.x, origin.y}};
}

AffineMap affine_mapping()
{
    const PlanePoint from = destination_point(1) - destination_point(0), to = source_point(1) - source_point(0);
    const double from_length = length_of(from), to_length = length_of(to);
    switch (variant().clone_type) {
    case CloneType::RotateScaleClone2:
        return similarity(from, to);
    case CloneType::ScaleClone2:
        return scaling(to_length / from_length);
    case CloneType::RotateClone2:
        return similarity(from, from_length / to_length * to);
    case CloneType::RotateMirrorClone2:
        return similarity(1 / from_length * from, 1 / to_length * to, true);
    default:
        return AffineMap::FromPoints({destination_point(0), destination_point(1), destination_point(2)},
                                     {source_point(0), source_point(1), source_point(2)});
    }
}

// While points are missing. Four-point mappings stay as they were.
void reset_mapping()
{
    const int needed = *context.clone_points_needed;
    if (needed <= 1)
        set_offset(0, 0);
    else if (needed < 4)
        clone_mapping.affine = {};
}

// Toward 0; what is no number gives 0.
int16_t to_short(double value)
{
    return std::isnan(value) ? int16_t(0) : int16_t(std::clamp(value, -32768.0, 32767.0));
}

Fixed truncated(double value)
{
    return std::isnan(value) ? 0 : Fixed(std::clamp(value, -2147483648.0, 2147483647.0));
}

} // namespace

void refigure_clone_mapping()
{
    const int needed = *context.clone_points_needed, placed = *context.clone_src_points_placed;
    if (*context.clone_dst_points_pending != 0 || placed < needed || (placed == 0 && needed == 0))
        return reset_mapping();
    switch (variant().clone_type) {
    case CloneType::NormalClone1:
        return set_offset(context.clone_src_h[0] - context.clone_dst_h[0],
                          context.clone_src_v[0] - context.clone_dst_v[0]);
    case CloneType::RotateScaleClone2:
    case CloneType::ScaleClone2:
    case CloneType::RotateClone2:
    case CloneType::RotateMirrorClone2:
    case CloneType::RotateScaleShearClone3:
        if (needed == 2 || needed == 3)
            clone_mapping.affine = affine_mapping();
        return;
    case CloneType::BilinearClone4:
        clone_mapping.destination_patch = BilinearPatch(corners_of(context.clone_dst_points));
        clone_mapping.source_patch = BilinearPatch(corners_of(context.clone_src_points));
        return;
    case CloneType::PerspectiveClone4:
        clone_mapping.from_destination = ProjectiveMap::SquareToQuad(corners_of(context.clone_dst_points)).Inverse();
        clone_mapping.to_source = ProjectiveMap::SquareToQuad(corners_of(context.clone_src_points));
        return;
    default:
        return set_offset(0, 0);
    }
}

void map_clone_short_short(int16_t h, int16_t v, int16_t* source_h, int16_t* source_v)
{
    const int needed = *context.clone_points_needed;
    if (needed <= 1) {
        *source_h = int16_t(h + (needed == 1 ? *context.clone_offset_h : 0));
        *source_v = int16_t(v + (needed == 1 ? *context.clone_offset_v : 0));
        return;
    }
    const PlanePoint point = {double(h), double(v)};
    const PlanePoint mapped = needed < 4 ? clone_mapping.affine(point) : clone_mapping.ThroughQuads(point);
    *source_h = to_short(mapped.x);
    *source_v = to_short(mapped.y);
}

void map_clone_point(const Point* from, Point* to)
{
    Point mapped;
    map_clone_short_short(from->h, from->v, &mapped.h, &mapped.v);
    *to = mapped;
}

void map_clone_fixed(const Fixed* from, Fixed* to)
{
    const int needed = *context.clone_points_needed;
    if (needed <= 1) {
        to[0] = Fixed(from[0] + int64_t(needed == 1 ? *context.clone_offset_h : 0) * 65536);
        to[1] = Fixed(from[1] + int64_t(needed == 1 ? *context.clone_offset_v : 0) * 65536);
        return;
    }
    const PlanePoint point = {from[0] / 65536.0, from[1] / 65536.0};
    if (needed < 4) {
        const PlanePoint mapped = clone_mapping.affine(point);
        to[0] = truncated(mapped.x * 65536);
        to[1] = truncated(mapped.y * 65536);
        return;
    }
    const PlanePoint mapped = clone_mapping.ThroughQuads(point);
    to[0] = to_fixed(mapped.x);
    to[1] = to_fixed(mapped.y);
}
