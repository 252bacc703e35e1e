#include "bristlon/engine/buffers.h"
#include "bristlon/engine/dab_loop.h"
#include "bristlon/engine/engine.h"
#include "bristlon/engine/expressions.h"
#include "bristlon/engine/hose.h"
#include "bristlon/engine/pattern_copies.h"
#include "bristlon/engine/pen_stroke.h"
#include "bristlon/engine/stroke_state.h"
#include "bristlon/host/brush_kinds.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/store/mixing.h"
#include "bristlon/store/well.h"
#include "bristlon/store/well_steps.h"
#include "platform/toolbox/fixed.h"

#include <algorithm>

using namespace bristlon;

namespace
{

bool follows_clone(ExpressionSource source)
{
    return source == ExpressionSource::Clone && context.clone_source();
}

// The dab with what the clone source's brightness decides in place of its caller.
SingleDab with_clone_values(SingleDab dab, const BrushSavePnt& point)
{
    const BrushVariant& brush = variant();
    const Fixed light = clone_luminance(point);
    if (follows_clone(brush.radius_animator) && *context.dab_size_steps > 1)
        dab.size = light;
    if (follows_clone(brush.angle_animator) && *context.dab_angle_steps > 1 && !dab.keep_angle)
        dab.angle = light;
    if (follows_clone(brush.grain_animator))
        dab.grain = FixMul(dab.grain, light);
    if (follows_clone(brush.opacity_animator))
        dab.opacity = FixMul(dab.opacity, light);
    const ExpressionSource ranks[] = {brush.rank1_animator, brush.rank2_animator, brush.rank3_animator};
    for (int rank = 0; rank < 3; ++rank)
        if (follows_clone(ranks[rank]))
            dab.hose_ranks[rank] = FixMul(dab.hose_ranks[rank], light);
    return dab;
}

void choose_strength(const SingleDab& dab, const BrushSavePnt& point)
{
    BrushStateRec& state = brush_state();
    state.transparency_mode = !paints_document() && !*context.preserve_transparency;
    state.pick_up_on_layer = !paints_document() && *context.pick_up_underlying_color;
    set_grain_amount(FixMul(to_fixed(variant().grain), dab.grain));
    set_brush_state_opacity(FixMul(to_fixed(variant().opacity), dab.opacity));
    const Fixed depth = to_fixed(variant().depth);
    set_depth_amount(follows_clone(variant().depth_animator) ? FixMul(depth, clone_luminance(point)) : depth);
}

void unite(Rect* rect, const Rect& covered)
{
    if (rect->top >= rect->bottom || rect->left >= rect->right)
        *rect = covered;
    else
        MacUnionRect(rect, &covered, rect);
}

HoseChoice hose_choice(const SingleDab& dab, const StructuredCloneParams& hose)
{
    const ExpressionSource sources[] = {variant().rank1_animator, variant().rank2_animator, variant().rank3_animator};
    HoseChoice choice;
    for (int rank = 0; rank < 3; ++rank)
        choice.ranks[rank] =
            sources[rank] == ExpressionSource::Sequential ? next_in_rank : std::clamp(dab.hose_ranks[rank], 0, 0xFFFF);
    choice.angle = hose_angle(dab.angle);
    choice.scale = hose_scale(hose, dab.size);
    return choice;
}

void store_single_dab(const DabRecord& record, const Fixed* position, Rect* rect)
{
    const DabPlace place = dab_phase_position(record, position);
    const bool well = use_pixel_well(), depth_well = use_pixel_well_depth();
    if (well) {
        pixel_well_init(place.where);
        well_before_dab(place.where, *place.mask);
    }
    if (depth_well) {
        pixel_well_depth_init(place.where);
        depth_well_before_dab(place.where, *place.mask);
    }
    PictureRecord* layer = context.stroke_layer();
    for_pattern_copies(layer, place.where, position, [&](Point where, const Fixed* there) {
        Rect covered;
        if (!store_dab_at(&covered, layer, *place.mask, where, there))
            return;
        unite(rect, covered);
        if (variant().wet)
            host.stroke_dab_painted(&covered, true, false); // the layer has to know where it is wet
    });
    if (well)
        well_after_dab();
    if (depth_well)
        depth_well_after_dab(*place.mask);
}

} // namespace

void dab_of_paint(const Fixed* position, Rect* rect, const SingleDab& wanted, const StructuredCloneParams& hose)
{
    const DabColors colors;
    Fixed place[2] = {position[0], position[1]};
    *rect = {int16_t(fixed_round(place[1])), int16_t(fixed_round(place[0])), int16_t(fixed_round(place[1])),
             int16_t(fixed_round(place[0]))};
    BrushSavePnt point;
    point.x = place[0];
    point.y = place[1];

    const SingleDab dab = with_clone_values(wanted, point);
    const bool from_hose = painted_stroke(variant()) == StrokeType::DuridAzar;
    const DabRecord* record = from_hose ? nullptr
                                        : dab_by_steps(step_of(dab.size, *context.dab_size_steps),
                                                       step_of(dab.angle, *context.dab_angle_steps), 0);
    if (!record && !from_hose)
        return;
    *context.current_dab_size = record ? record->size : hose_dab_size(dab.size);
    prepare_brush_state();
    choose_strength(dab, point);
    prepare_wet_layer();
    if (!ready_buffers() || !choose_dab_color(place, nullptr))
        return;
    advance_dither();

    const bool batch = std::exchange(*context.batch_painting, true);
    if (from_hose)
        lay_hose_copies(place, hose_choice(dab, hose), hose, [&](const Rect& covered) { unite(rect, covered); });
    else
        store_single_dab(*record, place, rect);
    *context.batch_painting = batch;
}

void dab_max_rect(Rect* rect, int16_t width, int16_t height)
{
    if (painted_stroke(variant()) == StrokeType::DuridAzar) {
        *rect = {0, 0, height, width};
        return;
    }
    *rect = {};
    if (!*context.dab_table)
        return;
    for (int i = 0; i < *context.dab_table_count; ++i)
        for (const DabMask& mask : (*context.dab_table)[i]->masks)
            unite(rect, mask.RectAt({0, 0}));
}
