#include "tavolin/painting/brush_kind_controls.h"

#include "tavolin/brushes/methods.h"
#include "tavolin/brushes/variant_kinds.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/painting/brush_kind.h"

#include <vector>

namespace
{

using V = BrushVariant;
using enum DabType;

bool is_between(const V& v, DabType first, DabType last)
{
    return v.dab_type >= first && v.dab_type <= last;
}

// --- What a variant has

bool scales_bitmaps(const V& v)
{
    return v.dab_type == Circular || v.dab_type == Captured || v.dab_type == Eraser;
}
bool is_simple(const V& v)
{
    return is_classic_dab(v.dab_type);
}
bool is_oil(const V& v)
{
    return v.dab_type >= BlendCamelHair;
}
bool has_loose_hairs(const V& v)
{
    return is_between(v, CamelHair, BristleSpray) || is_between(v, LiquidInkCamelHair, LiquidInkBristleSpray) ||
           is_between(v, WaterColorCamelHair, WaterColorBristleSpray) || is_between(v, BlendCamelHair, BlendFlat);
}
bool is_spray(const V& v)
{
    return is_between(v, BristleSpray, Projection) || v.dab_type == LiquidInkAirbrush ||
           v.dab_type == WaterColorAirbrush;
}
bool is_hose(const V& v)
{
    return v.stroke_type == StrokeType::DuridAzar;
}
bool erases(const V& v)
{
    return find_method(v.pen_type).category == MethodCategory::Eraser;
}
bool turns(const V& v)
{
    return scales_bitmaps(v) || is_between(v, CamelHair, PaletteKnife) ||
           is_between(v, LiquidInkCamelHair, LiquidInkPaletteKnife) ||
           is_between(v, WaterColorCamelHair, WaterColorPaletteKnife) || is_oil(v);
}
bool has_features(const V& v)
{
    return v.dab_type == Eraser ||
           (!is_simple(v) && !is_between(v, PixelAirbrush, Rendered) && v.dab_type != DigitalOilTool);
}
bool scatters(const V& v)
{
    return v.dab_type != Projection && v.dab_type != Rendered && v.dab_type != DigitalOilTool;
}
bool has_volume(const V& v)
{
    return v.dab_type == Eraser || is_liquid_ink_dab(v.dab_type);
}
bool catches_grain(const V& v)
{
    return variant_dab_method_test(v);
}
bool is_refilled(const V& v)
{
    return !is_hose(v) && v.dab_type != LineAirbrush && v.dab_type != DigitalOilTool && !erases(v);
}
bool bleeds(const V& v)
{
    return !is_hose(v) && !erases(v) && !is_oil(v);
}
bool changes_colour(const V& v)
{
    return is_simple(v) && !is_hose(v);
}
bool runs_dry(const V& v)
{
    return changes_colour(v) && !erases(v);
}
bool draws_depth(const V& v)
{
    return (v.z_drawing_mask & ImpastoDrawFlags::DrawDepth) && can_draw_depth(v);
}
bool is_squeezed_by_tilt(const V& v)
{
    return std::min({v.min_x_squeeze, v.min_y_squeeze, v.max_x_squeeze, v.max_y_squeeze}) < 1;
}
bool clones(const V& v)
{
    return is_cloning_method(v) || v.clone_sample;
}

// --- Which objects show it

struct ControlsOfFeature {
    std::vector<int16_t> objects;
    bool (*has)(const V& v);
};
const ControlsOfFeature controls_of_features[] = {
    {{objects::brush_size_plus_minus},
     [](const V& v) {
         return v.dab_type != PaletteKnife && v.dab_type != LiquidInkPaletteKnife &&
                v.dab_type != WaterColorPaletteKnife;
     }},
    {{objects::brush_size_step}, [](const V& v) { return changes_colour(v) && v.dab_type != SinglePixel; }},
    {{objects::bristle_clumpiness, objects::bristle_hair_scale, objects::bristle_scale_size,
      objects::bristle_thickness},
     [](const V& v) { return v.dab_type == StaticBristle; }},
    {{objects::bristle_number},
     [](const V& v) { return v.stroke_type == StrokeType::Multi || v.stroke_type == StrokeType::Rake; }},
    {{objects::feature_size, objects::expression_feature_size, objects::expression_feature_size_invert}, has_features},
    {{objects::brush_source}, [](const V& v) { return is_between(v, LineAirbrush, Rendered); }},
    {{objects::brush_angle, objects::brush_angle_range, objects::brush_angle_step, objects::hard_media_vmin_squeeze,
      objects::hard_media_vmax_squeeze, objects::hard_media_hmin_squeeze, objects::hard_media_hmax_squeeze,
      objects::hard_media_squeeze_step, objects::hard_media_transition_start, objects::hard_media_transition_finish},
     scales_bitmaps},
    {{objects::brush_angle_squeeze}, [](const V& v) { return scales_bitmaps(v) && !is_squeezed_by_tilt(v); }},
    {{objects::expression_angle, objects::expression_angle_invert}, turns},
    {{objects::spread, objects::min_spread, objects::flow, objects::min_flow, objects::expression_flow,
      objects::expression_flow_invert},
     is_spray},
    {{objects::dab_spacing_size, objects::dab_min_spacing},
     [](const V& v) { return is_simple(v) || is_between(v, LiquidInkCamelHair, LiquidInkBristleSpray); }},
    {{objects::expression_color, objects::expression_color_invert}, changes_colour},
    {{objects::brush_dryout, objects::two_dimensional_well}, runs_dry},
    {{objects::multi_color_loading},
     [](const V& v) { return runs_dry(v) && (v.behavior_flags & BehaviorFlags::TwoDimensionalWell); }},
    {{objects::dab_location_randomness, objects::expression_jitter, objects::expression_jitter_invert}, scatters},
    {{objects::rake_brush_scale, objects::rake_contact_angle, objects::rake_spread_bristles,
      objects::rake_soften_bristle_edge, objects::rake_turn_amount},
     [](const V& v) { return v.stroke_type == StrokeType::Rake && is_simple(v); }},
    {{objects::brush_tip},
     [](const V& v) { return v.dab_type != SinglePixel && (!has_loose_hairs(v) || has_bristle_tip(v)); }},
    {{objects::artists_oils_brush_tip}, has_bristle_tip},
    {{objects::expression_grain, objects::expression_grain_invert, objects::brush_grain_random, objects::brush_grain},
     catches_grain},
    {{objects::expression_resaturation, objects::expression_resaturation_invert, objects::brush_resaturation},
     is_refilled},
    {{objects::brush_bleed, objects::expression_bleed, objects::expression_bleed_invert}, bleeds},
    {{objects::expression_volume, objects::expression_volume_invert, objects::brush_smoothness, objects::brush_volume,
      objects::brush_min_volume, objects::brush_liquid_ink_type, objects::min_feature_size,
      objects::brush_random_volume, objects::brush_random_size, objects::brush_bristle_fraction,
      objects::brush_bristle_random_volume, objects::brush_bristle_random_size},
     has_volume},
    {{objects::brush_wetness, objects::brush_pickup, objects::brush_dry_rate, objects::brush_evaporation_threshold,
      objects::brush_diffusion_amount, objects::brush_capillary_factor, objects::brush_grain_soak_in,
      objects::wind_direction, objects::wind_degrees, objects::brush_diffuse_direction_amount,
      objects::diffuse_accurate, objects::delayed_diffuse},
     [](const V& v) { return v.wet || is_water_color_variant(v); }},
    {{objects::damping, objects::continuous_time_deposition, objects::n_cubic_intermediates},
     [](const V& v) { return !is_oil(v); }},
    {{objects::wet_brush_diffusion, objects::wet_brush_fringe}, [](const V& v) { return is_digital_wet_method(v); }},
    {{objects::expression_depth, objects::expression_depth_invert, objects::impasto_negative_depth,
      objects::impasto_depth},
     draws_depth},
    {{objects::impasto_depth_method, objects::impasto_invert, objects::impasto_smoothing, objects::impasto_plow},
     [](const V& v) { return draws_depth(v) && !is_oil(v); }},
    {{objects::digital_oil_load, objects::digital_oil_viscosity, objects::digital_oil_blend,
      objects::digital_oil_bristling, objects::digital_oil_clumpiness, objects::digital_oil_trail_off,
      objects::digital_oil_wetness, objects::subtractive_color, objects::digital_oil_dirty_mode},
     is_oil},
    {{objects::brush_boost}, [](const V& v) { return !is_simple(v); }},
    {{objects::deformable_brush, objects::deformable_media_fanness, objects::deformable_media_roundness,
      objects::deformable_media_profile, objects::deformable_media_length, objects::deformable_media_rigidity,
      objects::deformable_media_friction, objects::deformable_media_height_min},
     has_loose_hairs},
    {{objects::color_variability_type}, [](const V& v) { return !is_hose(v); }},
    {{objects::color_variability_hue, objects::color_variability_saturation, objects::color_variability_value},
     [](const V& v) { return !is_hose(v) && v.color_variability_type <= ColorVariabilityType::RGB; }},
    {{objects::nozzle_rank_1, objects::nozzle_rank_1_invert, objects::nozzle_rank_2, objects::nozzle_rank_2_invert,
      objects::nozzle_rank_3, objects::nozzle_rank_3_invert},
     is_hose},
    {{objects::brush_method, objects::brush_submethod},
     [](const V& v) {
         return (is_simple(v) && !is_hose(v)) ||
                (v.dab_type == Rendered && v.brush_source == BrushSource::PatternOpacity);
     }},
    {{objects::clone_location_text, objects::clone_location_randomness, objects::clone_how_often_randomness,
      objects::clone_source_random, objects::clone_type, objects::obey_source_selection,
      objects::copy_source_selection},
     clones},
};

// How much the stroke's direction changes a value shows only where it does.
struct DirectionControl {
    int16_t object;
    ExpressionSource V::*source;
    bool (*has)(const V& v);
};
bool always(const V&)
{
    return true;
}
constexpr DirectionControl direction_controls[] = {
    {objects::direction_angle, &V::angle_animator, turns},
    {objects::direction_bleed, &V::bleed_animator, bleeds},
    {objects::direction_color, &V::graduation_animator, changes_colour},
    {objects::direction_depth, &V::depth_animator, draws_depth},
    {objects::direction_feature, &V::feature_size_animator, has_features},
    {objects::direction_flow, &V::flow_animator, is_spray},
    {objects::direction_grain, &V::grain_animator, catches_grain},
    {objects::direction_jitter, &V::jitter_animator, scatters},
    {objects::direction_opacity, &V::opacity_animator, always},
    {objects::direction_resaturation, &V::resat_animator, is_refilled},
    {objects::direction_size, &V::radius_animator, always},
    {objects::direction_volume, &V::volume_animator, has_volume},
};

bool ranks_by_direction(const V& v)
{
    constexpr ExpressionSource direction = ExpressionSource::Angle;
    return is_hose(v) &&
           (v.rank1_animator == direction || v.rank2_animator == direction || v.rank3_animator == direction);
}

} // namespace

bool has_bristle_tip(const BrushVariant& variant)
{
    const bool deforms = variant.behavior_flags & BehaviorFlags::DeformableBrush;
    return is_oil(variant) || (deforms && has_loose_hairs(variant));
}

bool can_draw_depth(const BrushVariant& variant)
{
    const bool is_wet = is_simple(variant) && variant.wet;
    return !is_wet && !is_liquid_ink_dab(variant.dab_type) && !is_water_color_dab(variant.dab_type);
}

bool withdraw_depth(BrushVariant& variant)
{
    if (can_draw_depth(variant) || !(variant.z_drawing_mask & ImpastoDrawFlags::DrawDepth))
        return false;
    variant.z_drawing_mask &= uint16_t(~ImpastoDrawFlags::DrawDepth);
    variant.z_drawing_mask |= ImpastoDrawFlags::DrawColor;
    return true;
}

void enable_brush_controls(const BrushVariant& variant)
{
    for (const ControlsOfFeature& row : controls_of_features) {
        const bool on = row.has(variant);
        for (const int16_t object : row.objects)
            EnableObjects(on, object, false);
    }
    for (const DirectionControl& row : direction_controls)
        EnableObjects(variant.*row.source == ExpressionSource::Angle && row.has(variant), row.object, false);
    EnableObjects(ranks_by_direction(variant), objects::direction_rank, false);
}
