#include "bristlon/engine/clone_color.h"

#include "bristlon/engine/state.h"
#include "bristlon/engine/stroke_state.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/random.h"
#include "bristlon/store/clone.h"
#include "platform/toolbox/fixed.h"

namespace bristlon
{

namespace
{

Point to_document(Point where)
{
    const Point origin = painted_origin();
    return {int16_t(where.v + origin.v), int16_t(where.h + origin.h)};
}

// While the user still places points, painting places the next one.
void place_pending_point(Point where)
{
    if (variant().clone_type == CloneType::NoOffsetClone0) {
        *context.clone_offset_h = *context.clone_offset_v = 0;
        *context.clone_base_offset_h = *context.clone_base_offset_v = 0;
        *context.clone_src_points_placed = 0;
        *context.clone_dst_points_pending = 0;
    } else if (*context.clone_points_needed <= 1 && *context.clone_src_points_placed == 1) {
        host.set_clone_point(to_document(where));
    }
}

void follow_stroke()
{
    const Fixed direction = *context.stroke_direction;
    *context.clone_offset_h = int16_t(-fixed_round(FixMul(FracCos(direction) >> 14, stroke.clone_distance)));
    *context.clone_offset_v = int16_t(-fixed_round(FixMul(FracSin(direction) >> 14, stroke.clone_distance)));
}

void scatter_offset()
{
    const int amount = variant().clone_jitter_amount;
    if (amount <= 0)
        return;
    if (stroke.time && stroke.clone_jitter_at &&
        int64_t(*stroke.time) - *stroke.clone_jitter_at <= variant().clone_jitter_time_threshold)
        return;
    stroke.clone_jitter_at = stroke.time;
    const auto jitter = [=] { return (amount * random_u16() >> 16) - amount / 2; };
    const int across = jitter(), down = jitter();
    const bool from_base = *context.clone_points_needed <= 1;
    *context.clone_offset_h = int16_t(across + (from_base ? *context.clone_base_offset_h : 0));
    *context.clone_offset_v = int16_t(down + (from_base ? *context.clone_base_offset_v : 0));
}

} // namespace

uint32_t clone_color_at(int16_t h, int16_t v)
{
    PictureRecord* source = context.clone_source();
    const Point here = to_document({v, h});
    Point there;
    map_clone_point(&here, &there);
    const Fixed size = *context.current_dab_size;
    return source->is_canvas ? host.get_composited_pixel_averaged(source, there.h, there.v, size)
                             : host.get_image_pixel_averaged(source, there.h, there.v, size);
}

uint32_t clone_pixel_at(Point where)
{
    PictureRecord* source = context.clone_source();
    const Point here = to_document(where);
    Point there;
    map_clone_point(&here, &there);
    return source->is_canvas ? host.get_composited_pixel(source, there.h, there.v)
                             : host.get_image_pixel(source, there.h, there.v);
}

void sample_clone_color(const Fixed* position)
{
    const uint32_t color = clone_color_at(int16_t(position[0] >> 16), int16_t(position[1] >> 16));
    brush_state().current_color = color;
    *context.main_color = color;
}

void update_clone_offsets(Point where, bool full)
{
    if (*context.clone_dst_points_pending)
        place_pending_point(where);
    if (!full)
        return;
    if (*context.clone_offset_by_direction)
        follow_stroke();
    scatter_offset();
}

} // namespace bristlon
