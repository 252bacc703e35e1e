#include "tavolin/brushes/control_table.h"

#include "bristlon/shared/fixed_math.h"
#include "tavolin/brushes/brush_kind.h"
#include "tavolin/brushes/brush_values.h"
#include "tavolin/brushes/control_features.h"
#include "tavolin/brushes/control_scripts.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/palette_object.h"
#include "tavolin/materials/nozzle.h"

#include <algorithm>

using namespace brush_features;

namespace
{

using enum BrushSection;
using enum BrushControl::Form;
using enum BrushControl::Effects;

constexpr NumberForm in_degrees = NumberForm::Degrees, as_number = NumberForm::Number, as_whole = NumberForm::Whole,
                     as_way = NumberForm::Way;
constexpr ControlRange usual, expressions = {1, 11};

constexpr ControlRange between(float least, float greatest, NumberForm form = NumberForm::Percent)
{
    return {least, greatest, form};
}
constexpr BehaviorBit behavior(uint32_t mask)
{
    return {mask};
}
constexpr ImpastoBit impasto(uint16_t mask)
{
    return {mask};
}
constexpr ScaledField scaled(float V::*field, float scale)
{
    return {field, scale};
}
constexpr OwnValue own(Fixed (*value)(const V& variant), void (*set)(float value), void (*commit)() = nullptr)
{
    return {value, set, commit};
}

constexpr float half_turn = std::numbers::pi_v<float>, quarter_turn = half_turn / 2;
constexpr ControlRange directions = between(0, half_turn, in_degrees); // of strokes, whichever way they go
constexpr bool (*every_brush)(const V& v) = nullptr;
constexpr uint16_t tip_effects = kDab | kTransform | kDynamicBrush | kPreview;

// --- Values that have functions of their own

template <auto field>
Fixed value_in(const V& v)
{
    if constexpr (std::is_same_v<decltype(field), float V::*const> || std::is_same_v<decltype(field), float V::*>)
        return to_fixed(v.*field);
    else
        return Fixed(v.*field);
}

template <StrokeType type>
Fixed strokes_are(const V& v)
{
    return v.stroke_type == type;
}
template <StrokeType type>
void choose_strokes(float on)
{
    choose_stroke_type(on ? type : StrokeType::Single);
}

// --- One row for each control

constexpr BrushControl controls[] = {
    {General, 57, "dab_type", PopUp, own(value_in<&V::dab_type>, [](float type) { choose_dab_type(DabType(type)); }),
     between(0, 26), objects::dab_type, L"Dab Type"},
    {General, 58, "stroke_type", PopUp,
     own(value_in<&V::stroke_type>, [](float type) { choose_stroke_type(StrokeType(type)); }), between(0, 3),
     objects::stroke_type, L"Stroke Type"},
    {General, 3, "method", PopUp, own(value_in<&V::pen_type>, [](float method) { choose_method(PaintMethod(method)); }),
     between(1, 39), objects::brush_method, L"Method", chooses_its_method},
    {General, 107, "brush_source", PopUp, &V::brush_source, between(0, 5), objects::brush_source, L"Source",
     chooses_its_source, kMethod},
    {General, 2, "concentration_slider", Percent, own(value_in<&V::opacity>, set_brush_opacity, commit_brush_opacity),
     usual, objects::brush_opacity, L"Opacity"},
    {General, 22, "expression_palette_concentration", PopUp, &V::opacity_animator, expressions,
     objects::expression_opacity, L"Expression"},
    {General, 160, "direction_opacity_slider", Percent, &V::direction_opacity, directions, objects::direction_opacity,
     L"Direction"},
    {General, 87, "expression_opacity_invert", CheckBox, behavior(0x100), usual, objects::expression_opacity_invert,
     L"Invert"},
    {General, 1, "penetration_slider", Percent, own(value_in<&V::grain>, set_brush_grain, commit_brush_grain), usual,
     objects::brush_grain, L"Grain", catches_grain},
    {General, 21, "expression_palette_penetration", PopUp, &V::grain_animator, expressions, objects::expression_grain,
     L"Expression", catches_grain},
    {General, 158, "direction_grain_slider", Percent, &V::direction_grain, directions, objects::direction_grain,
     L"Direction", catches_grain},
    {General, 88, "expression_grain_invert", CheckBox, behavior(0x200), usual, objects::expression_grain_invert,
     L"Invert", catches_grain},

    {Size, 105, "max_size_slider", Real, own(value_in<&V::radius>, set_brush_radius, commit_brush_radius),
     between(0.5f, 1000, as_number), objects::brush_size, L"Size", every_brush, kLength},
    {Size, 106, "min_radius_fraction_slider", Real, &V::min_radius_fraction, usual, objects::brush_size_plus_minus,
     L"Min Size", varies_in_size, kDab | kPreview},
    {Size, 27, "percent_of_size_slider", Real, &V::radius_log, between(1.01f, 2, as_number), objects::brush_size_step,
     L"Size Step", varies_in_steps, kDab | kDynamicBrush | kPreview},
    {Size, 19, "expression_palette_radius", PopUp, &V::radius_animator, expressions, objects::expression_size,
     L"Expression"},
    {Size, 163, "direction_size_slider", Percent, &V::direction_size, directions, objects::direction_size,
     L"Direction"},
    {Size, 85, "expression_size_invert", CheckBox, behavior(0x8), usual, objects::expression_size_invert, L"Invert"},
    {Size, 32, "brush_tip", PopUp, own(value_in<&V::profile>, [](float tip) { choose_brush_tip(DabProfile(tip)); }),
     between(1, 13), objects::brush_tip, L"Tip", has_tip},
    {Size, 178, "oil_brush_tip", PopUp,
     own(value_in<&V::oil_profile>, [](float tip) { choose_bristle_tip(DabProfile(tip)); }), between(1, 13),
     objects::artists_oils_brush_tip, nullptr, has_bristle_tip},
    {Size, 103, "feature_size_slider", Percent, &V::feature_size, between(0, 20, as_number), objects::feature_size,
     L"Feature", has_features, kDynamicBrush},
    {Size, 134, "min_feature_size_slider", Percent, &V::min_feature_size, usual, objects::min_feature_size, nullptr,
     has_volume},
    {Size, 82, "expression_palette_feature_size", PopUp, &V::feature_size_animator, expressions,
     objects::expression_feature_size, L"Expression", has_features},
    {Size, 156, "direction_feature_slider", Percent, &V::direction_feature, directions, objects::direction_feature,
     L"Direction", has_features},
    {Size, 93, "expression_feature_size_invert", CheckBox, behavior(0x4000), usual,
     objects::expression_feature_size_invert, L"Invert", has_features},

    // "n_multi_slider" names two controls; texts of scripts mean the later one.
    {Rake, 11, "n_multi_slider", Real, &V::njitter, between(2, 30, as_whole), objects::bristle_number, L"Bristles",
     paints_several_lines},
    {Rake, 41, "contact_slider", Degrees, &V::contact_angle, between(0, half_turn, in_degrees),
     objects::rake_contact_angle, L"Contact Angle", is_rake},
    {Rake, 42, "bristle_scale_slider", Percent, &V::bristle_scale, between(0, 25), objects::rake_brush_scale,
     L"Brush Scale", is_rake},
    {Rake, 43, "turn_angle_slider", Degrees, &V::turn, between(0, 2), objects::rake_turn_amount, L"Turn Amount",
     is_rake},
    {Rake, 38, "spread_bristles", CheckBox, &V::pressure_radius, usual, objects::rake_spread_bristles,
     L"Spread Bristles", is_rake},
    {Rake, 39, "edge_soften", CheckBox, behavior(0x20), usual, objects::rake_soften_bristle_edge, L"Soften Edge",
     is_rake},

    {Spacing, 9, "advance_slider", Real, &V::advance, between(0.01f, 2), objects::dab_spacing_size, L"Spacing",
     lays_spaced_dabs},
    {Spacing, 10, "min_advance_slider", Real, &V::min_advance, between(0.1f, 20, as_number), objects::dab_min_spacing,
     L"Min Spacing", lays_spaced_dabs, kLength},
    {Spacing, 175, "boost_slider", Integer, &V::boost, usual, objects::brush_boost, L"Boost", is_no_classic},
    {Spacing, 111, "n_multi_slider", Real, &V::ncubicintermediates, between(2, 30, as_whole),
     objects::n_cubic_intermediates, L"Points in Curves", is_no_oil},
    {Spacing, 109, "continuous_time_deposition", CheckBox, &V::continuous_time_deposition, usual,
     objects::continuous_time_deposition, L"Continuous Time Deposition", is_no_oil},

    {Angle, 31, "thinness_slider", Percent, &V::thinness, between(0.01f, 1), objects::brush_angle_squeeze, L"Squeeze",
     is_squeezed_evenly, kDab | kTransform | kPreview},
    {Angle, 28, "base_angle_slider", Degrees, &V::base_angle, between(0, 2 * half_turn, in_degrees),
     objects::brush_angle, L"Angle", scales_bitmaps, kDab | kTransform | kPreview},
    {Angle, 29, "delta_angle_slider", Degrees, &V::delta_angle, between(0, 2 * half_turn, in_degrees),
     objects::brush_angle_range, L"Angle Range", scales_bitmaps, kDab | kTransform | kPreview},
    {Angle, 30, "angle_delta_slider", Degrees, &V::min_angle, between(0, half_turn, in_degrees),
     objects::brush_angle_step, L"Angle Step", scales_bitmaps, kDab | kTransform | kPreview},
    {Angle, 24, "expression_palette_angle", PopUp, &V::angle_animator, expressions, objects::expression_angle,
     L"Expression", turns},
    {Angle, 152, "direction_angle_slider", Percent, &V::direction_angle, usual, objects::direction_angle, nullptr,
     turns},
    {Angle, 90, "expression_angle_invert", CheckBox, behavior(0x800), usual, objects::expression_angle_invert,
     L"Invert", turns},

    {Bristle, 59, "thickness_slider", Percent, &V::factor, usual, objects::bristle_thickness, L"Thickness",
     has_static_bristles, kDab | kPreview},
    {Bristle, 60, "clumpiness_slider", Percent, &V::rand_rad, usual, objects::bristle_clumpiness, L"Clumpiness",
     has_static_bristles, kDab | kPreview},
    {Bristle, 61, "hair_scale_slider", Real, &V::speckle_scale, between(1, 10, as_number), objects::bristle_hair_scale,
     L"Hair Scale", has_static_bristles, kDab | kPreview},
    {Bristle, 62, "scale_size_slider", Percent, &V::scale_size, usual, objects::bristle_scale_size, L"Scale/Size",
     has_static_bristles, kDab},

    {Well, 12, "resaturation_slider", Percent, &V::resat, usual, objects::brush_resaturation, L"Resaturation",
     is_refilled},
    {Well, 47, "expression_palette_resaturation", PopUp, &V::resat_animator, expressions,
     objects::expression_resaturation, L"Expression", is_refilled},
    {Well, 162, "direction_resaturation_slider", Percent, &V::direction_resaturation, directions,
     objects::direction_resaturation, L"Direction", is_refilled},
    {Well, 91, "expression_resaturation_invert", CheckBox, behavior(0x1000), usual,
     objects::expression_resaturation_invert, L"Invert", is_refilled},
    {Well, 13, "bleed_slider", Percent, &V::bleed, usual, objects::brush_bleed, L"Bleed", bleeds},
    {Well, 48, "expression_palette_bleed", PopUp, &V::bleed_animator, expressions, objects::expression_bleed,
     L"Expression", bleeds},
    {Well, 153, "direction_bleed_slider", Percent, &V::direction_bleed, directions, objects::direction_bleed,
     L"Direction", bleeds},
    {Well, 92, "expression_bleed_invert", CheckBox, behavior(0x2000), usual, objects::expression_bleed_invert,
     L"Invert", bleeds},
    {Well, 44, "resat_taper_slider", Real, TaperField(), between(0, 10, as_way), objects::brush_dryout, L"Dryout",
     runs_dry},
    {Well, 84, "two_dimensional_well", CheckBox, behavior(0x40), usual, objects::two_dimensional_well, L"Brush Loading",
     runs_dry},
    {Well, 166, "multi_color_brush_loading", CheckBox, behavior(0x200000), usual, objects::multi_color_loading,
     L"Load Several Colors", is_loaded},

    {Random, 8, "jitter_slider", Real, &V::jitter, between(0, 4, as_number), objects::dab_location_randomness,
     L"Jitter", scatters, kStore},
    {Random, 20, "expression_palette_jitter", PopUp, &V::jitter_animator, expressions, objects::expression_jitter,
     L"Expression", scatters},
    {Random, 159, "direction_jitter_slider", Percent, &V::direction_jitter, directions, objects::direction_jitter,
     L"Direction", scatters},
    {Random, 86, "expression_jitter_invert", CheckBox, behavior(0x80), usual, objects::expression_jitter_invert,
     L"Invert", scatters},
    {Random, 45, "random_grain", CheckBox, behavior(0x4), usual, objects::brush_grain_random, L"Random Grain",
     catches_grain},

    {Mouse, 99, "mouse_pressure_slider", Percent, &V::mouse_pressure, usual, objects::mouse_pressure, L"Pressure"},
    {Mouse, 100, "mouse_tilt_slider", Degrees, scaled(&V::mouse_tilt, 1.57079f), between(0, quarter_turn, in_degrees),
     objects::mouse_tilt, L"Tilt", every_brush, kPreview},
    {Mouse, 101, "mouse_bearing_slider", Degrees, scaled(&V::mouse_bearing, 6.28318f),
     between(0, 2 * half_turn, in_degrees), objects::mouse_bearing, L"Bearing", every_brush, kPreview},
    {Mouse, 102, "mouse_wheel_slider", Percent, &V::mouse_wheel, usual, objects::mouse_wheel, L"Wheel"},
    {Mouse, 104, "damping_slider", Percent, &V::damping, usual, objects::damping, L"Damping", is_no_oil},

    {Cloning, 18, "use_clone_color", CheckBox, &V::clone_sample, usual, objects::use_clone_color, L"Clone Color",
     every_brush, kColours},
    {Cloning, 46, "random_cloning", CheckBox, behavior(0x10), usual, objects::clone_source_random,
     L"Random Clone Source", clones},
    {Cloning, 14, "clone_jitter_amount_slider", Real, &V::clone_jitter_amount, between(0, 50, as_whole),
     objects::clone_location_randomness, L"Clone Jitter", clones},
    {Cloning, 15, "clone_jitter_time_slider", Real, &V::clone_jitter_time_threshold, between(0, 15, as_whole),
     objects::clone_how_often_randomness, L"How Often", clones},

    {Impasto, 119, "impasto_draw_to", PopUp, &V::z_drawing_mask, between(1, 15), objects::impasto_draw_to, L"Draw To",
     every_brush, kMethod},
    {Impasto, 120, "impasto_depth_method", PopUp, &V::z_drawing_type, between(0, 5), objects::impasto_depth_method,
     L"Depth Method", shapes_depth, kMethod},
    {Impasto, 112, "impasto_depth_slider", Percent, &V::depth, between(0, 3), objects::impasto_depth, L"Depth",
     draws_depth},
    {Impasto, 114, "expression_palette_depth", PopUp, &V::depth_animator, expressions, objects::expression_depth,
     L"Expression", draws_depth},
    {Impasto, 155, "direction_depth_slider", Percent, &V::direction_depth, directions, objects::direction_depth,
     L"Direction", draws_depth},
    {Impasto, 115, "expression_depth_invert", CheckBox, behavior(0x10000), usual, objects::expression_depth_invert,
     L"Invert", draws_depth},
    {Impasto, 113, "impasto_smoothing_slider", Percent, &V::smoothing, usual, objects::impasto_smoothing, L"Smoothing",
     shapes_depth},
    {Impasto, 123, "impasto_plow_slider", Percent, &V::plow, usual, objects::impasto_plow, L"Plow", shapes_depth},
    {Impasto, 121, "impasto_invert", CheckBox, impasto(0x4), usual, objects::impasto_invert, L"Invert Paper",
     shapes_depth},
    {Impasto, 122, "impasto_negative_depth", CheckBox, impasto(0x8), usual, objects::impasto_negative_depth,
     L"Negative Depth", draws_depth},

    {ImageHose, 52, "rank_1", PopUp, &V::rank1_animator, expressions, objects::nozzle_rank_1, L"Rank 1", is_hose},
    {ImageHose, 116, "expression_rank_1_invert", CheckBox, behavior(0x20000), usual, objects::nozzle_rank_1_invert,
     L"Invert", is_hose},
    {ImageHose, 53, "rank_2", PopUp, &V::rank2_animator, expressions, objects::nozzle_rank_2, L"Rank 2", is_hose},
    {ImageHose, 117, "expression_rank_2_invert", CheckBox, behavior(0x40000), usual, objects::nozzle_rank_2_invert,
     L"Invert", is_hose},
    {ImageHose, 54, "rank_3", PopUp, &V::rank3_animator, expressions, objects::nozzle_rank_3, L"Rank 3", is_hose},
    {ImageHose, 118, "expression_rank_3_invert", CheckBox, behavior(0x80000), usual, objects::nozzle_rank_3_invert,
     L"Invert", is_hose},
    {ImageHose, 161, "direction_rank_slider", Percent, &V::direction_rank, usual, objects::direction_rank, nullptr,
     ranks_by_direction},
    {ImageHose, 55, "use_brush_grid", CheckBox,
     own([](const V&) { return Fixed(nozzle_is_on_grid()); }, [](float on) { set_nozzle_on_grid(on != 0); },
         [] { record_control_short(55, nozzle_is_on_grid()); }),
     usual, objects::nozzle_on_grid, L"Align to Grid", is_hose},

    {Airbrush, 95, "spread_slider", Degrees, &V::spread, between(0, quarter_turn, in_degrees), objects::spread,
     L"Spread", is_spray},
    {Airbrush, 96, "min_spread_slider", Percent, MinSpread(), usual, objects::min_spread, nullptr, is_spray},
    {Airbrush, 97, "flow_slider", Real, &V::flow, between(1, 1200, as_whole), objects::flow, L"Flow", is_spray},
    {Airbrush, 98, "min_flow_slider", Percent, &V::min_flow, usual, objects::min_flow, L"Min Flow", is_spray},
    {Airbrush, 83, "expression_palette_flow", PopUp, &V::flow_animator, expressions, objects::expression_flow,
     L"Expression", is_spray},
    {Airbrush, 157, "direction_flow_slider", Percent, &V::direction_flow, directions, objects::direction_flow,
     L"Direction", is_spray},
    {Airbrush, 94, "expression_flow_invert", CheckBox, behavior(0x8000), usual, objects::expression_flow_invert,
     L"Invert", is_spray},

    {Water, 142, "wetness_slider", Integer, &V::wetness, between(0, 1000, as_whole), objects::brush_wetness, L"Wetness",
     flows},
    {Water, 143, "pickup_slider", Percent, &V::pickup, usual, objects::brush_pickup, L"Pickup", flows},
    {Water, 144, "dry_rate_slider", Percent, &V::dry_rate, usual, objects::brush_dry_rate, L"Dry Rate", flows},
    {Water, 145, "evaporation_threshold_slider", Percent, &V::evaporation_threshold, usual,
     objects::brush_evaporation_threshold, L"Evaporation Threshold", flows},
    {Water, 146, "diffusion_amount_slider", Percent, &V::diffusion_amount, usual, objects::brush_diffusion_amount,
     L"Diffusion Amount", flows},
    {Water, 147, "capillary_factor_slider", Real, &V::capillary_factor, between(0, 0.1f, as_number),
     objects::brush_capillary_factor, L"Capillary Factor", flows},
    {Water, 148, "grain_soak_in_slider", Percent, &V::grain_soak_in, usual, objects::brush_grain_soak_in,
     L"Grain Soak In", flows},
    {Water, 149, "diffuse_direc_amount_slider", Percent, &V::diffuse_direction_amount, usual,
     objects::brush_diffuse_direction_amount, L"Wind Force", flows},
    {Water, 150, "diffuse_accurate", CheckBox, &V::diffuse_accurate, usual, objects::diffuse_accurate,
     L"Accurate Diffusion", flows},
    {Water, 167, "delayed_diffuse", CheckBox, &V::delayed_diffuse, usual, objects::delayed_diffuse, L"Delay Diffusion",
     flows},

    {LiquidInk, 133, "liquid_ink_type", PopUp, &V::liquid_ink_type, between(0, 8), objects::brush_liquid_ink_type,
     L"Ink Type", has_volume, kMethod},
    {LiquidInk, 130, "smoothness_slider", Percent, &V::smoothness, usual, objects::brush_smoothness, L"Smoothness",
     has_volume},
    {LiquidInk, 131, "volume_slider", Percent, &V::volume, usual, objects::brush_volume, L"Volume", has_volume},
    {LiquidInk, 132, "min_volume_slider", Percent, &V::min_volume, usual, objects::brush_min_volume, L"Min Volume",
     has_volume},
    {LiquidInk, 135, "expression_palette_volume", PopUp, &V::volume_animator, expressions, objects::expression_volume,
     L"Expression", has_volume},
    {LiquidInk, 164, "direction_volume_slider", Percent, &V::direction_volume, directions, objects::direction_volume,
     L"Direction", has_volume},
    {LiquidInk, 136, "expression_volume_invert", CheckBox, behavior(0x100000), usual, objects::expression_volume_invert,
     L"Invert", has_volume},
    {LiquidInk, 138, "random_size_slider", Percent, &V::random_size, usual, objects::brush_random_size, L"Random Size",
     has_volume},
    {LiquidInk, 137, "random_volume_slider", Percent, &V::random_volume, usual, objects::brush_random_volume,
     L"Random Volume", has_volume},
    {LiquidInk, 139, "bristle_fraction_slider", Percent, &V::bristle_fraction, usual, objects::brush_bristle_fraction,
     L"Bristle Fraction", has_volume},
    {LiquidInk, 140, "bristle_random_volume_slider", Percent, &V::bristle_random_volume, usual,
     objects::brush_bristle_random_volume, L"Random Bristle Volume", has_volume, kDynamicBrush},
    {LiquidInk, 141, "bristle_random_size_slider", Percent, &V::bristle_random_size, usual,
     objects::brush_bristle_random_size, L"Random Bristle Size", has_volume, kDynamicBrush},

    {DigitalWatercolor, 49, "post_diffuse_slider", Real, &V::post_diffuse, between(0, 20, as_whole),
     objects::wet_brush_diffusion, L"Diffusion", is_digital_wet},
    {DigitalWatercolor, 16, "wet_fringe_slider", Real, &V::wet_fringe, usual, objects::wet_brush_fringe, L"Wet Fringe",
     is_digital_wet, kFringe},

    {ArtistsOils, 168, "oil_load_slider", Integer, &V::oil_load, usual, objects::digital_oil_load, L"Load", is_oil},
    {ArtistsOils, 169, "oil_viscosity_slider", Integer, &V::oil_viscosity, usual, objects::digital_oil_viscosity,
     L"Viscosity", is_oil},
    {ArtistsOils, 170, "oil_blend_slider", Integer, &V::oil_blend, usual, objects::digital_oil_blend, L"Blend", is_oil},
    {ArtistsOils, 174, "oil_wetness_slider", Integer, &V::oil_wetness, usual, objects::digital_oil_wetness, L"Wetness",
     is_oil},
    {ArtistsOils, 171, "oil_bristling_slider", Integer, &V::oil_bristling, usual, objects::digital_oil_bristling,
     L"Bristles", is_oil},
    {ArtistsOils, 172, "oil_clumpiness_slider", Integer, &V::oil_clumpiness, usual, objects::digital_oil_clumpiness,
     L"Clumpiness", is_oil},
    {ArtistsOils, 173, "oil_trailoff_slider", Integer, &V::oil_trailoff, usual, objects::digital_oil_trail_off,
     L"Trail-off", is_oil},
    {ArtistsOils, 176, "subtractive_color", CheckBox, &V::oil_subtractive, usual, objects::subtractive_color, nullptr,
     is_oil},
    {ArtistsOils, 177, "dirty_mode", CheckBox, &V::oil_dirty_mode, usual, objects::digital_oil_dirty_mode,
     L"Dirty Brush", is_oil},

    {ColorVariability, 108, "color_variability_type", PopUp, &V::color_variability_type, between(0, 3),
     objects::color_variability_type, L"Colors From", is_no_hose, kStore | kDynamicBrush | kColours},
    {ColorVariability, 35, "hue_variability_slider", Percent, &V::h_jitter, between(0, 0.5f),
     objects::color_variability_hue, L"Hue", varies_in_colour, kStore | kDynamicBrush | kColours, L"Red"},
    {ColorVariability, 36, "saturation_variability_slider", Percent, &V::s_jitter, between(0, 0.5f),
     objects::color_variability_saturation, L"Saturation", varies_in_colour, kStore | kDynamicBrush | kColours,
     L"Green"},
    {ColorVariability, 34, "value_variability_slider", Percent, &V::v_jitter, between(0, 0.5f),
     objects::color_variability_value, L"Value", varies_in_colour, kStore | kDynamicBrush | kColours, L"Blue"},

    {ColorExpression, 23, "expression_palette_color", PopUp, &V::graduation_animator, expressions,
     objects::expression_color, L"Expression", changes_colour, kStore},
    {ColorExpression, 154, "direction_color_slider", Percent, &V::direction_color, directions, objects::direction_color,
     L"Direction", changes_colour},
    {ColorExpression, 89, "expression_color_invert", CheckBox, behavior(0x400), usual, objects::expression_color_invert,
     L"Invert", changes_colour},

    {DeformableTip, 179, "deformable_brush", CheckBox, behavior(0x400000), usual, objects::deformable_brush,
     L"Deformable Tip", has_loose_hairs, kDynamicBrush},
    {DeformableTip, 180, "fanness_slider", Percent, &V::dm_fanness, between(0.01f, 1),
     objects::deformable_media_fanness, L"Fanness", has_loose_hairs, tip_effects},
    {DeformableTip, 181, "roundness_slider", Percent, &V::dm_roundness, between(0.01f, 1),
     objects::deformable_media_roundness, L"Roundness", has_loose_hairs, tip_effects},
    {DeformableTip, 182, "profile_slider", Percent, &V::dm_profile, between(0.01f, 1),
     objects::deformable_media_profile, L"Profile", has_loose_hairs, tip_effects},
    {DeformableTip, 183, "length_slider", Percent, &V::dm_length, between(0.01f, 1), objects::deformable_media_length,
     L"Length", has_loose_hairs, tip_effects},
    {DeformableTip, 184, "rigidity_slider", Percent, &V::dm_rigidity, between(0.01f, 1),
     objects::deformable_media_rigidity, L"Rigidity", has_loose_hairs, tip_effects},
    {DeformableTip, 185, "friction_slider", Percent, &V::dm_friction, between(0.01f, 1),
     objects::deformable_media_friction, L"Friction", has_loose_hairs, tip_effects},
    {DeformableTip, 186, "height_min_slider", Percent, &V::dm_height_min, between(0.01f, 1),
     objects::deformable_media_height_min, L"Height", has_loose_hairs, tip_effects},

    {HardMedia, 187, "vmin_squeeze", Integer, &V::max_y_squeeze, usual, objects::hard_media_vmin_squeeze,
     L"Upright Height", scales_bitmaps, kDab | kPreview},
    {HardMedia, 188, "vmax_squeeze", Integer, &V::min_y_squeeze, usual, objects::hard_media_vmax_squeeze,
     L"Tilted Height", scales_bitmaps, kDab | kPreview},
    {HardMedia, 189, "hmin_squeeze", Integer, &V::max_x_squeeze, usual, objects::hard_media_hmin_squeeze,
     L"Upright Width", scales_bitmaps, kDab | kPreview},
    {HardMedia, 190, "hmax_squeeze", Integer, &V::min_x_squeeze, usual, objects::hard_media_hmax_squeeze,
     L"Tilted Width", scales_bitmaps, kDab | kPreview},
    {HardMedia, 191, "hmsqueeze_step", Integer, &V::squeeze_log, between(1.01f, 4, as_number),
     objects::hard_media_squeeze_step, L"Squeeze Step", scales_bitmaps, kDab},
    {HardMedia, 192, "transition_start", Integer, &V::transition_start, between(0, quarter_turn, in_degrees),
     objects::hard_media_transition_start, L"Tilt From", scales_bitmaps, kPreview},
    {HardMedia, 193, "transition_finish", Integer, &V::transition_finish, between(0, quarter_turn, in_degrees),
     objects::hard_media_transition_finish, L"Tilt To", scales_bitmaps, kPreview},

    // Only in scripts
    {None, 110, "direction_slider", Percent, AllDirections(), usual, kNoObjectId},

    // Older scripts
    {None, 25, "size_slider", Real, own(brush_size_centre, set_brush_size_centre, commit_brush_size_centre),
     between(0, 6.62f), kNoObjectId, nullptr, every_brush, kLogLength},
    {None, 26, "plus_or_minus_size_slider", Real,
     own(half_brush_size_range, set_half_brush_size_range, commit_half_brush_size_range), usual, kNoObjectId},
    {None, 17, "multiple_bristles", CheckBox, own(strokes_are<StrokeType::Multi>, choose_strokes<StrokeType::Multi>),
     usual, kNoObjectId},
    {None, 37, "new_brush_model", CheckBox, own(strokes_are<StrokeType::Rake>, choose_strokes<StrokeType::Rake>), usual,
     kNoObjectId},
};

// --- Script commands, which are known by their functions: one for each row

template <size_t row>
bool control_command(const ScriptCall& call)
{
    return run_control_command(call, controls[row], control_command<row>);
}

template <size_t... rows>
ScriptCommands control_commands(std::index_sequence<rows...>)
{
    return {control_command<rows>...};
}

const ScriptCommands commands = control_commands(std::make_index_sequence<std::size(controls)>());

} // namespace

std::span<const BrushControl> brush_controls()
{
    return controls;
}

const BrushControl* brush_control(uint16_t id)
{
    const auto* const found = std::ranges::find(controls, id, &BrushControl::id);
    return found == std::end(controls) ? nullptr : found;
}

const BrushControl* expression_above(const BrushControl& amount)
{
    const BrushControl* const above = &amount - 1;
    const bool is_one = amount.IsWide() && &amount != controls &&
                        std::holds_alternative<ExpressionSource BrushVariant::*>(above->field);
    return is_one ? above : nullptr;
}
