#include "bristlon/engine/dab_loop.h"

#include "bristlon/engine/clone_color.h"
#include "bristlon/engine/color_variability.h"
#include "bristlon/engine/engine.h"
#include "bristlon/engine/expressions.h"
#include "bristlon/engine/hose.h"
#include "bristlon/engine/pattern_copies.h"
#include "bristlon/engine/state.h"
#include "bristlon/engine/stroke_state.h"
#include "bristlon/engine/tilt_smoother.h"
#include "bristlon/host/brush_kinds.h"
#include "bristlon/host/canvas_reach.h"
#include "bristlon/host/channel.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/pixels.h"
#include "bristlon/store/mixing.h"
#include "bristlon/store/selected_area.h"
#include "bristlon/store/source_area.h"
#include "bristlon/store/store_row.h"
#include "bristlon/store/well.h"
#include "bristlon/store/well_steps.h"
#include "bristlon/wet/digital_wet.h"
#include "platform/toolbox/fixed.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace bristlon
{

StrokeState stroke;

namespace
{

// What the last bleed step took up.
uint32_t bleed_pickup_color;

// A dab is turned by the stroke as its range asks: half a turn brings a dab back to itself.
AngleKind dab_angle_kind()
{
    constexpr float between_half_and_whole = 1.5f * std::numbers::pi_v<float>;
    return variant().delta_angle < between_half_and_whole ? AngleKind::HalfTurn : AngleKind::FullTurnSeen;
}

int tilt_step(const BrushTrackingState& state, int steps)
{
    const double tilt = host.map_tilt(smooth_tilt(state.point->tilt / 65536.0));
    return int(std::lround(std::clamp(tilt, 0.0, 1.0) * (steps - 1))); // the answer never quite reaches 1
}

// Whether the colour comes with the parameters, as for the copies of a multi stroke.
bool takes_given_color(const StrokeParams& params)
{
    return params.sub_stroke && (!params.add_offset || painted_stroke(variant()) == StrokeType::Multi);
}

bool colors_vary()
{
    const ColorVariabilityProc vary = *context.color_variability_proc;
    return vary && vary(BrushCMPMessage::IsActive, nullptr, nullptr);
}

void take_given_color(Fixed* position, const StrokeParams& params)
{
    position[0] = fixed_sum(position[0], FixMul(*context.current_dab_size, params.dab_offset_x));
    position[1] = fixed_sum(position[1], FixMul(*context.current_dab_size, params.dab_offset_y));
    if (colors_vary() || variant().clone_sample)
        brush_state().current_color = params.dab_color;
}

void choose_strength(const BrushTrackingState& state)
{
    set_brush_state_grain(expressed(variant().grain, grain_expression(), state));
    set_brush_state_opacity(expressed(variant().opacity, opacity_expression(), state));
    set_depth_amount(expressed(variant().depth, depth_expression(), state));
}

void store_dab_copies(const DabPlace& place, const Fixed* position)
{
    PictureRecord* layer = context.stroke_layer();
    for_pattern_copies(layer, place.where, position, [&](Point where, const Fixed* there) {
        Rect rect;
        if (store_dab_at(&rect, layer, *place.mask, where, there))
            host.stroke_dab_painted(&rect, true, false);
    });
}

// The wells load the dab and take up what it covers; without one the brush carries a single colour.
void store_loaded_dab(const DabRecord& dab, const BrushTrackingState& state, const Fixed* position)
{
    const DabPlace place = dab_phase_position(dab, position);
    const bool well = use_pixel_well(), depth_well = use_pixel_well_depth();
    if (well)
        well_before_dab(place.where, *place.mask);
    else
        bleed_step(place.where, dab.size, *context.carried_color, stroke.resat, state);
    if (depth_well)
        depth_well_before_dab(place.where, *place.mask);

    store_dab_copies(place, position);

    if (well)
        well_after_dab();
    else
        *context.carried_color = carry_color(state);
    if (depth_well)
        depth_well_after_dab(*place.mask);
}

// Where a picture's depth can be painted, and whether its colour is painted as well.
struct Passes {
    bool color = true;
    bool depth = false;
};

Passes passes_for(const PictureRecord& layer)
{
    const uint16_t mask = variant().z_drawing_mask;
    const bool depth =
        store_chain.level_row && (mask & ImpastoDrawFlags::DrawDepth) && database_ref_is_valid(layer.depth_plane);
    return {!depth || (mask & ImpastoDrawFlags::DrawColor), depth};
}

// The kind of database that the brush takes colour up from.
int pickup_database()
{
    if (variant().wet)
        return kSecondDatabase;
    const bool wet =
        is_digital_wet_method(variant().pen_type) && database_ref_is_valid(context.stroke_layer()->digital_wet_plane);
    return wet ? kWetDatabase : kPixelDatabase;
}

} // namespace

DabColors::DabColors()
    : m_current(brush_state().current_color), m_hls(*context.main_color_hls), m_main(*context.main_color)
{
}

DabColors::~DabColors()
{
    brush_state().current_color = m_current;
    *context.main_color_hls = m_hls;
    *context.main_color = m_main;
}

void set_depth_amount(Fixed amount)
{
    brush_state().depth_amount = amount;
    brush_state().depth_amount_8 = int16_t(amount >> 8);
}

void prepare_brush_state()
{
    BrushStateRec& state = brush_state();
    const PictureRecord& document = *context.stroke_document();
    const channel_item* node = *context.paint_target_node;
    const bool edits_channel = node && node->kind >= ChannelKind::DocumentChannel;

    state.selection_kind = selection_of(document);
    state.sample_composite =
        state.selection_kind != SelectionKind::None && (context.stroke_layer() != &document || edits_channel);
    state.z_drawing_type = int32_t(variant().z_drawing_type);
    state.z_drawing_mask = edits_channel ? ImpastoDrawFlags::DrawColor : variant().z_drawing_mask;
    state.paper_color = document.paper_color;
    state.clone_sample = variant().clone_sample;
    state.random_clone_place = variant().behavior_flags & BehaviorFlags::RandomCloneLookup;
    state.smoothing = to_fixed(variant().smoothing);
    state.smoothing_8 = int16_t(state.smoothing >> 8);
}

void prepare_wet_layer()
{
    constexpr int16_t undo_name = 153;
    PictureRecord* layer = context.stroke_layer();
    if (!is_digital_wet_method(variant().pen_type) || layer->type == CruiserType::WaterColor) // pigment fills its plane
        return;
    const picture_database& plane =
        is_marker_method(variant().pen_type) ? layer->digital_wet_plane2 : layer->digital_wet_plane;
    if (!layer->digital_wet)
        layer->digital_wet = new DigitalWet(layer, undo_name, false);
    else if (!database_ref_is_valid(plane))
        layer->digital_wet->CreateWetDB(layer, false);
}

int step_of(Fixed fraction, int steps)
{
    return std::clamp(fixed_round(FixMul(fraction, (steps - 1) << 16)), 0, steps - 1);
}

// A hose has no prebuilt dabs: those are of the brush before.
bool dab_sizes_change()
{
    return painted_stroke(variant()) == StrokeType::DuridAzar || *context.dab_size_steps > 1;
}

const DabRecord* dab_by_steps(int size, int angle, int squeeze)
{
    if (!*context.dab_table)
        return nullptr;
    const int place = (squeeze * *context.dab_angle_steps + angle) * *context.dab_size_steps + size;
    return place < *context.dab_table_count ? (*context.dab_table)[place] : nullptr;
}

const DabRecord* pick_dab(const BrushTrackingState& state)
{
    const int sizes = *context.dab_size_steps, angles = *context.dab_angle_steps, squeezes = *context.dab_squeeze_steps;
    if (painted_stroke(variant()) == StrokeType::DuridAzar) {
        *context.current_dab_size = hose_dab_size(eval_expression(size_expression(), state));
        stroke.dab_matrix = dab_forward_transform;
        return nullptr;
    }
    const int size = sizes > 1 ? step_of(eval_expression(size_expression(), state), sizes) : 0;
    int angle = 0;
    if (angles > 1) {
        const bool needs_direction = variant().angle_animator == ExpressionSource::Angle;
        if (needs_direction && state.step_x == 0 && state.step_y == 0) {
            if (const DabRecord* next = dab_by_steps(size, 0, 0)) // the way to it hangs on its size
                *context.current_dab_size = next->size;
            return nullptr;
        }
        angle = step_of(eval_expression(angle_expression(dab_angle_kind()), state), angles);
    }
    const int squeeze = squeezes > 1 ? tilt_step(state, squeezes) : 0;
    const DabRecord* dab = dab_by_steps(size, angle, squeeze);
    if (dab && angles > 1)
        std::copy(std::begin(dab->forward), std::end(dab->forward), stroke.dab_matrix.begin());
    return dab;
}

// Places come from windows, a little less exact.
Point painted_pixel(const Fixed* position)
{
    constexpr int64_t tolerance = 0x800;
    return {int16_t((position[1] + tolerance) >> 16), int16_t((position[0] + tolerance) >> 16)};
}

DabPlace dab_phase_position(const DabRecord& dab, const Fixed* position)
{
    if (variant().dab_type == DabType::SinglePixel)
        return {painted_pixel(position), &dab.masks[0]};
    const int phases = dab.phases;
    const auto nearest = [=](Fixed value) { return int32_t((int64_t(value) * phases + 0x8000) >> 16); };
    const int32_t x = nearest(position[0]), y = nearest(position[1]);
    const int shift = std::countr_zero(unsigned(phases));
    const int mask = phases * (y & (phases - 1)) + (x & (phases - 1));
    return {{int16_t(y >> shift), int16_t(x >> shift)}, &dab.masks[size_t(mask)]};
}

bool store_dab_at(Rect* rect, PictureRecord* layer, const DabMask& mask, Point where, const Fixed* position)
{
    const Rect whole = layer->Whole();
    const Rect covered = mask.RectAt(where);
    if (!SectRect(&covered, &whole, rect))
        return false;
    BrushStateRec* state = &brush_state();
    state->dab_position[0] = position[0];
    state->dab_position[1] = position[1];
    color_source.area = depth_source.area = covered; // a loaded dab takes its colours along to its copies
    const Passes passes = passes_for(*layer);
    if (passes.color)
        (*context.store_dab_proc)(&mask, where, position, layer, state);
    if (passes.depth && store_chain.level)
        store_chain.level(&mask, where, position, layer, state);
    return true;
}

bool choose_dab_color(Fixed* position, const BrushTrackingState* state)
{
    BrushStateRec& brush = brush_state();
    const ColorVariabilityProc vary = *context.color_variability_proc;
    const bool by_hls = vary && vary(BrushCMPMessage::WorksInHLS, nullptr, nullptr);
    if (variant().clone_sample) {
        if (!context.clone_source())
            return false;
        sample_clone_color(position);
        if (by_hls)
            *context.main_color_hls = rgb_to_hls(*context.main_color);
    }
    if (dab_jitter_proc && state)
        dab_jitter_proc(position, *state);
    if (!vary || !vary(BrushCMPMessage::Vary, state, by_hls ? context.main_color_hls : context.main_color))
        return true;
    if (by_hls)
        *context.main_color = hls_to_rgb(*context.main_color_hls);
    brush.current_color = *context.main_color;
    if (!variant().clone_sample)
        host.cmyk_preview_color(&brush.current_color);
    return true;
}

void bleed_step(Point where, Fixed size, uint32_t carried, float resat, const BrushTrackingState& state)
{
    if (variant().bleed != 0) {
        where = CanvasReach(*context.stroke_layer(), context.stroke_document(), painted_origin()).Nearest(where);
        bleed_pickup_color =
            host.sample_pickup_color(context.stroke_layer(), pickup_database(), where.h, where.v, size);
    }
    if (lays_new_paint_alone(resat))
        return;
    if (smears_layer()) {
        brush_state().current_color = carried;
        return;
    }
    const float share = resat * float(eval_expression(resaturation_expression(), state)) / 65536;
    uint32_t& color = brush_state().current_color;
    color = blend_pixels_f(carried, color, std::clamp(share, 0.0f, 1.0f));
}

uint32_t carry_color(const BrushTrackingState& state)
{
    uint32_t& color = brush_state().current_color;
    if (variant().bleed != 0) {
        float share = variant().bleed * float(eval_expression(bleed_expression(), state)) / 65536;
        if (pickup_database() == kPixelDatabase && !smears_layer())
            share *= float(255 - (bleed_pickup_color >> 24)) / 255;
        color = smears_layer() ? mix_paints(color, bleed_pickup_color, share)
                               : blend_pixels_f(color, bleed_pickup_color, share);
    }
    return color;
}

void lay_dab(const BrushTrackingState& pen, const StrokeParams& params, const StructuredCloneParams& hose)
{
    BrushSavePnt point = *pen.point;
    if (params.sub_stroke && params.add_offset) {
        point.x += params.offset_x;
        point.y += params.offset_y;
    }
    const BrushTrackingState state = {&point, pen.distance, pen.step_x, pen.step_y};
    const DabColors colors;
    const bool from_hose = painted_stroke(variant()) == StrokeType::DuridAzar;
    const DabRecord* dab = pick_dab(state);
    if (!dab && !from_hose)
        return;
    if (dab)
        *context.current_dab_size = dab->size;

    Fixed position[2] = {point.x, point.y};
    if (takes_given_color(params))
        take_given_color(position, params);
    else if (!choose_dab_color(position, &state))
        return;
    choose_strength(state);
    advance_dither();
    if (from_hose)
        lay_hose_dab(state, position, hose);
    else
        store_loaded_dab(*dab, state, position);
}

} // namespace bristlon
