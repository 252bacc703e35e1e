#include "tavolin/painting/stroke_places.h"

#include "bristlon/shared/fixed_math.h"
#include "bristlon/store/well.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/rects.h"
#include "tavolin/engine/stroke_state.h"

BrushSavePnt in_paint_target(BrushSavePnt document_point)
{
    const picture* const target = stroke_state().paint_picture;
    document_point.x = fixed_sum(document_point.x, -int64_t(paint_target_origin_h(target)) * 65536);
    document_point.y = fixed_sum(document_point.y, -int64_t(paint_target_origin_v(target)) * 65536);
    return document_point;
}

bool is_beyond_layer(const BrushSavePnt& document_point)
{
    const StrokeState& stroke = stroke_state();
    const picture& target = *stroke.PictureForEngine();
    const bool is_mask = stroke.edit_channel && stroke.edit_channel->kind == ChannelKind::LayerMask;
    const Rect reached = is_mask && target.layer_mask ? mask_channel_get_bounds(*target.layer_mask)
                                                      : moved_rect(target.Whole(), target.origin_h, target.origin_v);
    const Point pixel = {int16_t(document_point.y >> 16), int16_t(document_point.x >> 16)};
    return MacPtInRect(pixel, &stroke.stroke_document->bounds) && !MacPtInRect(pixel, &reached);
}

Point nearest_pixel(const BrushSavePnt& point)
{
    return {to_short(fixed_round(point.y)), to_short(fixed_round(point.x))};
}

void load_paint(const BrushSavePnt& start, uint32_t colour, bool clones_colour)
{
    stroke_state().well_colour = well_init(&start, colour, clones_colour);
    const Point pixel = nearest_pixel(start);
    if (use_pixel_well())
        pixel_well_init(pixel);
    if (use_pixel_well_depth())
        pixel_well_depth_init(pixel);
}
