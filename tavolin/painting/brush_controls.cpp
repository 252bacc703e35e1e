#include "tavolin/painting/brush_controls.h"

#include "bristlon/engine/engine.h"
#include "bristlon/engine/pen_stroke.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/store/methods.h"
#include "tavolin/brushes/brush_dab.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/interface/value_commands.h"
#include "tavolin/painting/brush_kind.h"
#include "tavolin/painting/brush_kind_controls.h"
#include "tavolin/painting/control_records.h"
#include "tavolin/painting/dab_preview.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/painting/variant_swap.h"
#include "tavolin/scripts/script_text.h"

#include <variant>

namespace
{

using V = BrushVariant;

// --- Where a control keeps its value

struct ScaledField {
    float V::*field;
    float scale; // of the control's value to the field's
};
struct BehaviorBit {
    uint32_t mask;
};
struct ImpastoBit {
    uint16_t mask;
};
struct TaperField { // how far the brush paints before it runs dry, as a logarithm
};
struct AllDirections { // one amount for every value that the stroke's direction can drive
};
struct MinSpread { // no part of a brush, but scripts and looks have it
};
using ControlField =
    std::variant<float V::*, int16_t V::*, uint16_t V::*, bool V::*, ExpressionSource V::*, BrushSource V::*,
                 LiquidInkType V::*, ColorVariabilityType V::*, ImpastoDepthMethod V::*, ScaledField, BehaviorBit,
                 ImpastoBit, TaperField, AllDirections, MinSpread>;

constexpr Fixed endless_taper = 10 << 16;
Fixed min_spread = 0;
constexpr float V::*direction_amounts[] = {
    &V::direction_angle,        &V::direction_bleed, &V::direction_color,  &V::direction_depth,   &V::direction_feature,
    &V::direction_flow,         &V::direction_grain, &V::direction_jitter, &V::direction_opacity, &V::direction_rank,
    &V::direction_resaturation, &V::direction_size,  &V::direction_volume,
};

using enum ControlRecord::Form;

enum Effects : uint16_t {
    kDab = 0x1,       // its shape
    kTransform = 0x2, // its angle and squeeze
    kMethod = 0x4,
    kStore = 0x8, // how dabs are scattered and coloured
    kDynamicBrush = 0x10,
    kPreview = 0x20,
    kFringe = 0x40, // of wet paint
};

struct BrushControl : ControlRecord {
    ControlField field;
    int16_t object; // that shows it; -1: none
    uint16_t effects = 0;
};

const BrushControl brush_controls[] = {
    {106, "min_radius_fraction_slider", Real, &V::min_radius_fraction, objects::brush_size_plus_minus, kDab | kPreview},
    {27, "percent_of_size_slider", Real, &V::radius_log, objects::brush_size_step, kDab | kDynamicBrush | kPreview},
    {9, "advance_slider", Real, &V::advance, objects::dab_spacing_size},
    {10, "min_advance_slider", Real, &V::min_advance, objects::dab_min_spacing},
    {109, "continuous_time_deposition", CheckBox, &V::continuous_time_deposition, objects::continuous_time_deposition},
    {31, "thinness_slider", Percent, &V::thinness, objects::brush_angle_squeeze, kDab | kTransform | kPreview},
    {28, "base_angle_slider", Degrees, &V::base_angle, objects::brush_angle, kDab | kTransform | kPreview},
    {29, "delta_angle_slider", Degrees, &V::delta_angle, objects::brush_angle_range, kDab | kTransform | kPreview},
    {30, "angle_delta_slider", Degrees, &V::min_angle, objects::brush_angle_step, kDab | kTransform | kPreview},
    {187, "vmin_squeeze", Integer, &V::max_y_squeeze, objects::hard_media_vmin_squeeze, kDab | kPreview},
    {188, "vmax_squeeze", Integer, &V::min_y_squeeze, objects::hard_media_vmax_squeeze, kDab | kPreview},
    {189, "hmin_squeeze", Integer, &V::max_x_squeeze, objects::hard_media_hmin_squeeze, kDab | kPreview},
    {190, "hmax_squeeze", Integer, &V::min_x_squeeze, objects::hard_media_hmax_squeeze, kDab | kPreview},
    {191, "hmsqueeze_step", Integer, &V::squeeze_log, objects::hard_media_squeeze_step, kDab},
    {192, "transition_start", Integer, &V::transition_start, objects::hard_media_transition_start, kPreview},
    {193, "transition_finish", Integer, &V::transition_finish, objects::hard_media_transition_finish, kPreview},
    {107, "brush_source", PopUp, &V::brush_source, objects::brush_source, kMethod},
    {45, "random_grain", CheckBox, BehaviorBit{0x4}, objects::brush_grain_random},
    {39, "edge_soften", CheckBox, BehaviorBit{0x20}, objects::rake_soften_bristle_edge},
    {175, "boost_slider", Integer, &V::boost, objects::brush_boost},
    {95, "spread_slider", Degrees, &V::spread, objects::spread},
    {96, "min_spread_slider", Percent, MinSpread{}, objects::min_spread},
    {97, "flow_slider", Real, &V::flow, objects::flow},
    {98, "min_flow_slider", Percent, &V::min_flow, objects::min_flow},
    {103, "feature_size_slider", Percent, &V::feature_size, objects::feature_size, kDynamicBrush},
    {134, "min_feature_size_slider", Percent, &V::min_feature_size, objects::min_feature_size},
    {139, "bristle_fraction_slider", Percent, &V::bristle_fraction, objects::brush_bristle_fraction},
    {140, "bristle_random_volume_slider", Percent, &V::bristle_random_volume, objects::brush_bristle_random_volume,
     kDynamicBrush},
    {141, "bristle_random_size_slider", Percent, &V::bristle_random_size, objects::brush_bristle_random_size,
     kDynamicBrush},
    {138, "random_size_slider", Percent, &V::random_size, objects::brush_random_size},
    {137, "random_volume_slider", Percent, &V::random_volume, objects::brush_random_volume},
    {130, "smoothness_slider", Percent, &V::smoothness, objects::brush_smoothness},
    {131, "volume_slider", Percent, &V::volume, objects::brush_volume},
    {132, "min_volume_slider", Percent, &V::min_volume, objects::brush_min_volume},
    {41, "contact_slider", Degrees, &V::contact_angle, objects::rake_contact_angle},
    {42, "bristle_scale_slider", Percent, &V::bristle_scale, objects::rake_brush_scale},
    {43, "turn_angle_slider", Degrees, &V::turn, objects::rake_turn_amount},
    {38, "spread_bristles", CheckBox, &V::pressure_radius, objects::rake_spread_bristles},
    {60, "clumpiness_slider", Percent, &V::rand_rad, objects::bristle_clumpiness, kDab | kPreview},
    {59, "thickness_slider", Percent, &V::factor, objects::bristle_thickness, kDab | kPreview},
    {61, "hair_scale_slider", Real, &V::speckle_scale, objects::bristle_hair_scale, kDab | kPreview},
    {62, "scale_size_slider", Percent, &V::scale_size, objects::bristle_scale_size, kDab},
    {8, "jitter_slider", Real, &V::jitter, objects::dab_location_randomness, kStore},
    {11, "n_multi_slider", Real, &V::njitter, objects::bristle_number},
    {111, "n_multi_slider", Real, &V::ncubicintermediates, objects::n_cubic_intermediates},
    {104, "damping_slider", Percent, &V::damping, objects::damping},
    {99, "mouse_pressure_slider", Percent, &V::mouse_pressure, objects::mouse_pressure},
    {100, "mouse_tilt_slider", Degrees, ScaledField{&V::mouse_tilt, 1.57079f}, objects::mouse_tilt, kPreview},
    {101, "mouse_bearing_slider", Degrees, ScaledField{&V::mouse_bearing, 6.28318f}, objects::mouse_bearing, kPreview},
    {102, "mouse_wheel_slider", Percent, &V::mouse_wheel, objects::mouse_wheel},
    {14, "clone_jitter_amount_slider", Real, &V::clone_jitter_amount, objects::clone_location_randomness},
    {15, "clone_jitter_time_slider", Real, &V::clone_jitter_time_threshold, objects::clone_how_often_randomness},
    {46, "random_cloning", CheckBox, BehaviorBit{0x10}, objects::clone_source_random},
    {18, "use_clone_color", CheckBox, &V::clone_sample, objects::use_clone_color},
    {12, "resaturation_slider", Percent, &V::resat, objects::brush_resaturation},
    {13, "bleed_slider", Percent, &V::bleed, objects::brush_bleed},
    {44, "resat_taper_slider", Real, TaperField{}, objects::brush_dryout},
    {84, "two_dimensional_well", CheckBox, BehaviorBit{0x40}, objects::two_dimensional_well},
    {166, "multi_color_brush_loading", CheckBox, BehaviorBit{0x200000}, 394},
    {108, "color_variability_type", PopUp, &V::color_variability_type, objects::color_variability_type,
     kStore | kDynamicBrush},
    {35, "hue_variability_slider", Percent, &V::h_jitter, objects::color_variability_hue, kStore | kDynamicBrush},
    {36, "saturation_variability_slider", Percent, &V::s_jitter, objects::color_variability_saturation,
     kStore | kDynamicBrush},
    {34, "value_variability_slider", Percent, &V::v_jitter, objects::color_variability_value, kStore | kDynamicBrush},
    {133, "liquid_ink_type", PopUp, &V::liquid_ink_type, objects::brush_liquid_ink_type, kMethod},
    {168, "oil_load_slider", Integer, &V::oil_load, objects::digital_oil_load},
    {169, "oil_viscosity_slider", Integer, &V::oil_viscosity, objects::digital_oil_viscosity},
    {170, "oil_blend_slider", Integer, &V::oil_blend, objects::digital_oil_blend},
    {171, "oil_bristling_slider", Integer, &V::oil_bristling, objects::digital_oil_bristling},
    {172, "oil_clumpiness_slider", Integer, &V::oil_clumpiness, objects::digital_oil_clumpiness},
    {173, "oil_trailoff_slider", Integer, &V::oil_trailoff, objects::digital_oil_trail_off},
    {174, "oil_wetness_slider", Integer, &V::oil_wetness, objects::digital_oil_wetness},
    {176, "subtractive_color", CheckBox, &V::oil_subtractive, objects::subtractive_color},
    {177, "dirty_mode", CheckBox, &V::oil_dirty_mode, objects::digital_oil_dirty_mode},
    {119, "impasto_draw_to", PopUp, &V::z_drawing_mask, objects::impasto_draw_to, kMethod},
    {120, "impasto_depth_method", PopUp, &V::z_drawing_type, objects::impasto_depth_method, kMethod},
    {121, "impasto_invert", CheckBox, ImpastoBit{0x4}, objects::impasto_invert},
    {122, "impasto_negative_depth", CheckBox, ImpastoBit{0x8}, objects::impasto_negative_depth},
    {112, "impasto_depth_slider", Percent, &V::depth, objects::impasto_depth},
    {113, "impasto_smoothing_slider", Percent, &V::smoothing, objects::impasto_smoothing},
    {123, "impasto_plow_slider", Percent, &V::plow, objects::impasto_plow},
    {142, "wetness_slider", Integer, &V::wetness, objects::brush_wetness},
    {143, "pickup_slider", Percent, &V::pickup, objects::brush_pickup},
    {144, "dry_rate_slider", Percent, &V::dry_rate, objects::brush_dry_rate},
    {145, "evaporation_threshold_slider", Percent, &V::evaporation_threshold, objects::brush_evaporation_threshold},
    {146, "diffusion_amount_slider", Percent, &V::diffusion_amount, objects::brush_diffusion_amount},
    {147, "capillary_factor_slider", Real, &V::capillary_factor, objects::brush_capillary_factor},
    {148, "grain_soak_in_slider", Percent, &V::grain_soak_in, objects::brush_grain_soak_in},
    {149, "diffuse_direc_amount_slider", Percent, &V::diffuse_direction_amount,
     objects::brush_diffuse_direction_amount},
    {150, "diffuse_accurate", CheckBox, &V::diffuse_accurate, objects::diffuse_accurate},
    {167, "delayed_diffuse", CheckBox, &V::delayed_diffuse, objects::delayed_diffuse},
    {16, "wet_fringe_slider", Real, &V::wet_fringe, objects::wet_brush_fringe, kFringe},
    {49, "post_diffuse_slider", Real, &V::post_diffuse, objects::wet_brush_diffusion},
    {19, "expression_palette_radius", PopUp, &V::radius_animator, objects::expression_size},
    {85, "expression_size_invert", CheckBox, BehaviorBit{0x8}, objects::expression_size_invert},
    {20, "expression_palette_jitter", PopUp, &V::jitter_animator, objects::expression_jitter},
    {86, "expression_jitter_invert", CheckBox, BehaviorBit{0x80}, objects::expression_jitter_invert},
    {21, "expression_palette_penetration", PopUp, &V::grain_animator, objects::expression_grain},
    {88, "expression_grain_invert", CheckBox, BehaviorBit{0x200}, objects::expression_grain_invert},
    {22, "expression_palette_concentration", PopUp, &V::opacity_animator, objects::expression_opacity},
    {87, "expression_opacity_invert", CheckBox, BehaviorBit{0x100}, objects::expression_opacity_invert},
    {23, "expression_palette_color", PopUp, &V::graduation_animator, objects::expression_color, kStore},
    {89, "expression_color_invert", CheckBox, BehaviorBit{0x400}, objects::expression_color_invert},
    {24, "expression_palette_angle", PopUp, &V::angle_animator, objects::expression_angle},
    {90, "expression_angle_invert", CheckBox, BehaviorBit{0x800}, objects::expression_angle_invert},
    {47, "expression_palette_resaturation", PopUp, &V::resat_animator, objects::expression_resaturation},
    {91, "expression_resaturation_invert", CheckBox, BehaviorBit{0x1000}, objects::expression_resaturation_invert},
    {48, "expression_palette_bleed", PopUp, &V::bleed_animator, objects::expression_bleed},
    {92, "expression_bleed_invert", CheckBox, BehaviorBit{0x2000}, objects::expression_bleed_invert},
    {82, "expression_palette_feature_size", PopUp, &V::feature_size_animator, objects::expression_feature_size},
    {93, "expression_feature_size_invert", CheckBox, BehaviorBit{0x4000}, objects::expression_feature_size_invert},
    {83, "expression_palette_flow", PopUp, &V::flow_animator, objects::expression_flow},
    {94, "expression_flow_invert", CheckBox, BehaviorBit{0x8000}, objects::expression_flow_invert},
    {114, "expression_palette_depth", PopUp, &V::depth_animator, objects::expression_depth},
    {115, "expression_depth_invert", CheckBox, BehaviorBit{0x10000}, objects::expression_depth_invert},
    {135, "expression_palette_volume", PopUp, &V::volume_animator, objects::expression_volume},
    {136, "expression_volume_invert", CheckBox, BehaviorBit{0x100000}, objects::expression_volume_invert},
    {52, "rank_1", PopUp, &V::rank1_animator, objects::nozzle_rank_1},
    {53, "rank_2", PopUp, &V::rank2_animator, objects::nozzle_rank_2},
    {54, "rank_3", PopUp, &V::rank3_animator, objects::nozzle_rank_3},
    {116, "expression_rank_1_invert", CheckBox, BehaviorBit{0x20000}, objects::nozzle_rank_1_invert},
    {117, "expression_rank_2_invert", CheckBox, BehaviorBit{0x40000}, objects::nozzle_rank_2_invert},
    {118, "expression_rank_3_invert", CheckBox, BehaviorBit{0x80000}, objects::nozzle_rank_3_invert},
    {110, "direction_slider", Percent, AllDirections{}, -1},
    {152, "direction_angle_slider", Percent, &V::direction_angle, objects::direction_angle},
    {153, "direction_bleed_slider", Percent, &V::direction_bleed, objects::direction_bleed},
    {154, "direction_color_slider", Percent, &V::direction_color, objects::direction_color},
    {155, "direction_depth_slider", Percent, &V::direction_depth, objects::direction_depth},
    {156, "direction_feature_slider", Percent, &V::direction_feature, objects::direction_feature},
    {157, "direction_flow_slider", Percent, &V::direction_flow, objects::direction_flow},
    {158, "direction_grain_slider", Percent, &V::direction_grain, objects::direction_grain},
    {159, "direction_jitter_slider", Percent, &V::direction_jitter, objects::direction_jitter},
    {160, "direction_opacity_slider", Percent, &V::direction_opacity, objects::direction_opacity},
    {161, "direction_rank_slider", Percent, &V::direction_rank, objects::direction_rank},
    {162, "direction_resaturation_slider", Percent, &V::direction_resaturation, objects::direction_resaturation},
    {163, "direction_size_slider", Percent, &V::direction_size, objects::direction_size},
    {164, "direction_volume_slider", Percent, &V::direction_volume, objects::direction_volume},
    {179, "deformable_brush", CheckBox, BehaviorBit{0x400000}, objects::deformable_brush, kDynamicBrush},
    {180, "fanness_slider", Percent, &V::dm_fanness, objects::deformable_media_fanness,
     kDab | kTransform | kDynamicBrush | kPreview},
    {181, "roundness_slider", Percent, &V::dm_roundness, objects::deformable_media_roundness,
     kDab | kTransform | kDynamicBrush | kPreview},
    {182, "profile_slider", Percent, &V::dm_profile, objects::deformable_media_profile,
     kDab | kTransform | kDynamicBrush | kPreview},
    {183, "length_slider", Percent, &V::dm_length, objects::deformable_media_length,
     kDab | kTransform | kDynamicBrush | kPreview},
    {184, "rigidity_slider", Percent, &V::dm_rigidity, objects::deformable_media_rigidity,
     kDab | kTransform | kDynamicBrush | kPreview},
    {185, "friction_slider", Percent, &V::dm_friction, objects::deformable_media_friction,
     kDab | kTransform | kDynamicBrush | kPreview},
    {186, "height_min_slider", Percent, &V::dm_height_min, objects::deformable_media_height_min,
     kDab | kTransform | kDynamicBrush | kPreview},
};
constexpr size_t control_count = std::size(brush_controls);

// --- Reading and changing the fields

struct ReadField {
    const V& variant;
    bool wide;

    Fixed operator()(float V::*field) const { return to_fixed(variant.*field); }
    Fixed operator()(int16_t V::*field) const { return variant.*field * (wide ? 65536 : 1); }
    Fixed operator()(const ScaledField& scaled) const { return to_fixed(variant.*scaled.field * scaled.scale); }
    Fixed operator()(const BehaviorBit& bit) const { return (variant.behavior_flags & bit.mask) != 0; }
    Fixed operator()(const ImpastoBit& bit) const { return (variant.z_drawing_mask & bit.mask) != 0; }
    Fixed operator()(const TaperField&) const
    {
        const bool tapers = variant.tapering_resat && variant.resat_taper_dist > 0;
        return tapers ? to_fixed(std::log(variant.resat_taper_dist)) : endless_taper;
    }
    Fixed operator()(const AllDirections&) const { return to_fixed(variant.direction_angle); }
    Fixed operator()(const MinSpread&) const { return min_spread; }
    Fixed operator()(ExpressionSource V::*field) const
    {
        return std::max(Fixed(variant.*field), Fixed(ExpressionSource::None)); // older brushes have 0 for it
    }
    Fixed operator()(LiquidInkType V::*field) const { return Fixed(variant.*field) - 1; }
    template <class Number>
    Fixed operator()(Number V::*field) const
    {
        return Fixed(variant.*field);
    }
};

struct ChangeField {
    V& variant;
    Fixed value;
    bool wide;

    void operator()(float V::*field) const { variant.*field = float(value / 65536.0); }
    void operator()(int16_t V::*field) const
    {
        variant.*field = int16_t(wide ? (int64_t(value) + 0x8000) >> 16 : value);
    }
    void operator()(bool V::*field) const { variant.*field = value != 0; }
    void operator()(const ScaledField& scaled) const { variant.*scaled.field = float(value / 65536.0 / scaled.scale); }
    void operator()(const BehaviorBit& bit) const { SetBit(variant.behavior_flags, bit.mask); }
    void operator()(const ImpastoBit& bit) const { SetBit(variant.z_drawing_mask, bit.mask); }
    void operator()(const TaperField&) const
    {
        variant.tapering_resat = value != endless_taper;
        if (variant.tapering_resat)
            variant.resat_taper_dist = float(std::exp(value / 65536.0));
    }
    void operator()(const AllDirections&) const
    {
        for (float V::*const amount : direction_amounts)
            variant.*amount = float(value / 65536.0);
    }
    void operator()(const MinSpread&) const { min_spread = value; }
    void operator()(uint16_t V::*field) const { variant.*field = uint16_t(value); }
    void operator()(ExpressionSource V::*field) const
    {
        Choose(field, ExpressionSource::None, ExpressionSource::Sequential);
    }
    void operator()(BrushSource V::*field) const { Choose(field, BrushSource::Color, BrushSource::PatternOpacity); }
    void operator()(ColorVariabilityType V::*field) const
    {
        Choose(field, ColorVariabilityType::HSV, ColorVariabilityType::ColorSet);
    }
    void operator()(ImpastoDepthMethod V::*field) const
    {
        Choose(field, ImpastoDepthMethod::Default, ImpastoDepthMethod::PenWeaving);
    }
    void operator()(LiquidInkType V::*field) const
    {
        ChangeField{variant, value + 1, wide}.Choose(field, LiquidInkType::InkPlusColor,
                                                     LiquidInkType::PresoftenedInkPlusColor);
    }

private:
    // Scripts may hold any number.
    template <class Kind>
    void Choose(Kind V::*field, Kind first, Kind last) const
    {
        variant.*field = Kind(std::clamp(value, Fixed(first), Fixed(last)));
    }
    template <class Word>
    void SetBit(Word& word, Word mask) const
    {
        word = Word(value != 0 ? word | mask : word & ~mask);
    }
};

const BrushControl* control_of(uint16_t id)
{
    const auto found = std::find_if(std::begin(brush_controls), std::end(brush_controls),
                                    [=](const auto& one) { return one.id == id; });
    return found == std::end(brush_controls) ? nullptr : found;
}

Fixed value_of(const BrushControl& control, const V& variant)
{
    return std::visit(ReadField{variant, control.IsWide()}, control.field);
}

int16_t menu_item(const BrushControl& control, Fixed value)
{
    if (std::holds_alternative<uint16_t V::*>(control.field)) { // what is drawn: colour, depth or both
        const bool depth = value & ImpastoDrawFlags::DrawDepth;
        return depth ? 1 + ((value & ImpastoDrawFlags::DrawColor) != 0) : 0;
    }
    const bool counts_from_one = std::holds_alternative<ExpressionSource V::*>(control.field) ||
                                 std::holds_alternative<ImpastoDepthMethod V::*>(control.field);
    return int16_t(value - counts_from_one);
}

// The other way round.
Fixed value_of_menu_item(const BrushControl& control, int16_t item)
{
    if (std::holds_alternative<uint16_t V::*>(control.field))
        return (item != 1 ? ImpastoDrawFlags::DrawColor : 0) | (item > 0 ? ImpastoDrawFlags::DrawDepth : 0) |
               (brush_in_hand().z_drawing_mask & (ImpastoDrawFlags::Invert | ImpastoDrawFlags::Subtract));
    return item - menu_item(control, 0);
}

std::optional<Fixed> value_held_by(const palette_obj& object, const BrushControl& control)
{
    if (control.IsWide() && object.HasFixedValue())
        return object.GetFixedValue();
    if (control.form == CheckBox && object.HasStateValue())
        return object.GetState();
    if (control.form == PopUp && object.HasShortValue())
        return value_of_menu_item(control, object.GetShortValue());
    return {};
}

void show_control(const BrushControl& control, const V& variant)
{
    if (control.object < 0)
        return;
    const Fixed value = value_of(control, variant);
    if (control.IsWide())
        SetObjectsValue(control.object, value, false);
    else if (control.form == CheckBox)
        SetObjectsState(control.object, value != 0, false);
    else
        SetObjectsShortValue(control.object, menu_item(control, value), false);
}

// The transition of the tilt never ends before it starts: the value that is changed takes the other along.
void keep_transition_in_order(V& variant, const BrushControl& control)
{
    if (variant.transition_start <= variant.transition_finish)
        return;
    if (std::string_view(control.keyword) == "transition_start")
        variant.transition_finish = variant.transition_start;
    else
        variant.transition_start = variant.transition_finish;
}

bool is_direction_amount(const BrushControl& control)
{
    constexpr uint16_t first = 152, last = 164;
    return control.id >= first && control.id <= last;
}

bool is_transition(const BrushControl& control)
{
    return control.object == objects::hard_media_transition_start ||
           control.object == objects::hard_media_transition_finish;
}

// Some controls change others.
void show_with_dependents(const BrushControl& control, const V& variant)
{
    const bool all_directions = std::holds_alternative<AllDirections>(control.field);
    if (!all_directions && !is_transition(control))
        return show_control(control, variant);
    for (const BrushControl& other : brush_controls)
        if (all_directions ? is_direction_amount(other) : is_transition(other))
            show_control(other, variant);
}

void take_effect(const BrushControl& control)
{
    if (control.effects & kTransform)
        update_transform();
    if (control.effects & kMethod) {
        set_pen_type();
        check_paint_target();
    }
    if (control.effects & kStore)
        set_standard_store_level_procs();
    if (control.effects & kDynamicBrush)
        select_dynamic_brush();
    if (control.effects & kDab)
        rebuild_brush_dab_if_stale(true);
}

// Paint that is wet keeps its fringe whatever is chosen next, until another brush for washes brings one.
void take_wet_fringe(const V& variant)
{
    if (is_digital_wet_method(variant.pen_type) && !is_marker_method(variant.pen_type))
        set_wet_fringe(to_fixed(variant.wet_fringe));
}

void record_control(const BrushControl& control, Fixed value)
{
    if (std::holds_alternative<AllDirections>(control.field)) {
        for (const BrushControl& amount : brush_controls)
            if (is_direction_amount(amount))
                record_control_long(amount.id, value);
    } else if (control.IsWide())
        record_control_long(control.id, value);
    else
        record_control_short(control.id, int16_t(value));
}

// --- Script commands, one for each control

template <size_t row>
bool control_command(const ScriptCall& call)
{
    const BrushControl& control = brush_controls[row];
    return run_control_command(call, control, control_command<row>, [&](Fixed value) {
        const bool is_length = std::string_view(control.keyword) == "min_advance_slider";
        set_brush_control(control.id, is_length ? played_length(call, value) : value);
        commit_brush_control(control.id);
    });
}

template <size_t... rows>
ScriptCommands control_commands(std::index_sequence<rows...>)
{
    return {control_command<rows>...};
}

const ScriptCommands commands = control_commands(std::make_index_sequence<control_count>());

} // namespace

bool has_brush_control(uint16_t id)
{
    return control_of(id) != nullptr;
}

uint16_t find_brush_control(std::string_view keyword)
{
    const auto found = std::find_if(std::begin(brush_controls), std::end(brush_controls),
                                    [=](const auto& control) { return keyword == control.keyword; });
    return found == std::end(brush_controls) ? uint16_t(0) : found->id;
}

Fixed brush_control_value(uint16_t id)
{
    return brush_control_value(brush_in_hand(), id);
}

Fixed brush_control_value(const BrushVariant& variant, uint16_t id)
{
    const BrushControl* const control = control_of(id);
    return control ? value_of(*control, variant) : 0;
}

void change_brush_control(BrushVariant& variant, uint16_t id, Fixed value)
{
    const BrushControl* const control = control_of(id);
    if (!control || std::holds_alternative<MinSpread>(control->field))
        return;
    std::visit(ChangeField{variant, value, control->IsWide()}, control->field);
    keep_transition_in_order(variant, *control);
}

void set_brush_control(uint16_t id, Fixed value)
{
    const BrushControl* const control = control_of(id);
    if (!control)
        return;
    V& variant = brush_in_hand();
    std::visit(ChangeField{variant, value, control->IsWide()}, control->field);
    keep_transition_in_order(variant, *control);
    withdraw_depth(variant);
    if (control->effects & kFringe)
        take_wet_fringe(variant);
    show_with_dependents(*control, variant);
    if (control->effects & kPreview)
        refresh_dab_preview(true);
}

void commit_brush_control(uint16_t id)
{
    const BrushControl* const control = control_of(id);
    if (!control)
        return;
    record_control(*control, brush_control_value(id));
    const V& variant = brush_in_hand();
    enable_brush_controls(variant);
    if (&variant == &current_variant())
        take_effect(*control);
}

bool set_brush_control_from(const palette_obj& object)
{
    if (object.ObjectId() == kNoObjectId)
        return false;
    const auto control = std::find_if(std::begin(brush_controls), std::end(brush_controls),
                                      [&](const auto& one) { return one.object == object.ObjectId(); });
    const std::optional<Fixed> value =
        control == std::end(brush_controls) ? std::nullopt : value_held_by(object, *control);
    if (!value)
        return false;
    set_brush_control(control->id, *value);
    commit_brush_control(control->id);
    return true;
}

std::vector<BrushControlChange> changed_brush_controls(const BrushVariant& variant, const BrushVariant& reference)
{
    std::vector<BrushControlChange> changes;
    for (const BrushControl& control : brush_controls) {
        const Fixed value = value_of(control, variant);
        if (value != value_of(control, reference) && !std::holds_alternative<AllDirections>(control.field))
            changes.push_back({control.id, value, control.IsWide(), (control.effects & kDab) != 0});
    }
    return changes;
}

void show_brush_controls()
{
    for (const BrushControl& control : brush_controls)
        show_control(control, brush_in_hand());
    show_brush_kind();
}

void apply_variant_to_controls()
{
    const V& variant = current_variant();
    update_transform();
    set_brush_state_grain(to_fixed(variant.grain));
    set_brush_state_opacity(to_fixed(variant.opacity));
    SetObjectsValue(objects::brush_grain, to_fixed(variant.grain), false);
    SetObjectsValue(objects::brush_opacity, to_fixed(variant.opacity), false);
    set_pen_type();
    set_standard_store_level_procs();
    select_dynamic_brush();
    take_wet_fringe(variant);
    show_brush_controls();
}

namespace
{

// Opacity and grain have more to do (brush_object_values.cpp).
std::vector<ValueSetter> setters_of_controls()
{
    std::vector<ValueSetter> setters;
    for (const BrushControl& control : brush_controls)
        if (control.object != kNoObjectId && control.object != objects::brush_opacity &&
            control.object != objects::brush_grain)
            setters.push_back(
                {control.object, nullptr, [](const palette_obj& sender) { set_brush_control_from(sender); }});
    return setters;
}

const ObjectValues values(std::span<const ValueSetter>{setters_of_controls()});

} // namespace
