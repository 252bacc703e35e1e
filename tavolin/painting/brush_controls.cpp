#include "tavolin/painting/brush_controls.h"

#include "bristlon/engine/engine.h"
#include "bristlon/engine/pen_stroke.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/store/methods.h"
#include "tavolin/brushes/brush_dab.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/interface/palette_object.h"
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

constexpr int16_t transition_start_object = 486, transition_finish_object = 487;

const BrushControl brush_controls[] = {
    {106, "min_radius_fraction_slider", Real, &V::min_radius_fraction, 81, kDab | kPreview},
    {27, "percent_of_size_slider", Real, &V::radius_log, 82, kDab | kDynamicBrush | kPreview},
    {9, "advance_slider", Real, &V::advance, 154},
    {10, "min_advance_slider", Real, &V::min_advance, 153},
    {109, "continuous_time_deposition", CheckBox, &V::continuous_time_deposition, 113},
    {31, "thinness_slider", Percent, &V::thinness, 12, kDab | kTransform | kPreview},
    {28, "base_angle_slider", Degrees, &V::base_angle, 10, kDab | kTransform | kPreview},
    {29, "delta_angle_slider", Degrees, &V::delta_angle, 11, kDab | kTransform | kPreview},
    {30, "angle_delta_slider", Degrees, &V::min_angle, 13, kDab | kTransform | kPreview},
    {187, "vmin_squeeze", Integer, &V::max_y_squeeze, 481, kDab | kPreview},
    {188, "vmax_squeeze", Integer, &V::min_y_squeeze, 482, kDab | kPreview},
    {189, "hmin_squeeze", Integer, &V::max_x_squeeze, 483, kDab | kPreview},
    {190, "hmax_squeeze", Integer, &V::min_x_squeeze, 484, kDab | kPreview},
    {191, "hmsqueeze_step", Integer, &V::squeeze_log, 485, kDab},
    {192, "transition_start", Integer, &V::transition_start, transition_start_object, kPreview},
    {193, "transition_finish", Integer, &V::transition_finish, transition_finish_object, kPreview},
    {107, "brush_source", PopUp, &V::brush_source, 84},
    {45, "random_grain", CheckBox, BehaviorBit{0x4}, 50},
    {39, "edge_soften", CheckBox, BehaviorBit{0x20}, 283},
    {175, "boost_slider", Integer, &V::boost, 15},
    {95, "spread_slider", Degrees, &V::spread, 85},
    {96, "min_spread_slider", Percent, MinSpread{}, 58},
    {97, "flow_slider", Real, &V::flow, 48},
    {98, "min_flow_slider", Percent, &V::min_flow, 57},
    {103, "feature_size_slider", Percent, &V::feature_size, 47, kDynamicBrush},
    {134, "min_feature_size_slider", Percent, &V::min_feature_size, 56},
    {139, "bristle_fraction_slider", Percent, &V::bristle_fraction, 16},
    {140, "bristle_random_volume_slider", Percent, &V::bristle_random_volume, 18, kDynamicBrush},
    {141, "bristle_random_size_slider", Percent, &V::bristle_random_size, 17, kDynamicBrush},
    {138, "random_size_slider", Percent, &V::random_size, 77},
    {137, "random_volume_slider", Percent, &V::random_volume, 78},
    {130, "smoothness_slider", Percent, &V::smoothness, 83},
    {131, "volume_slider", Percent, &V::volume, 89},
    {132, "min_volume_slider", Percent, &V::min_volume, 59},
    {41, "contact_slider", Degrees, &V::contact_angle, 281},
    {42, "bristle_scale_slider", Percent, &V::bristle_scale, 280},
    {43, "turn_angle_slider", Degrees, &V::turn, 284},
    {38, "spread_bristles", CheckBox, &V::pressure_radius, 282},
    {60, "clumpiness_slider", Percent, &V::rand_rad, 5, kDab | kPreview},
    {59, "thickness_slider", Percent, &V::factor, 9, kDab | kPreview},
    {61, "hair_scale_slider", Real, &V::speckle_scale, 6, kDab | kPreview},
    {62, "scale_size_slider", Percent, &V::scale_size, 8, kDab},
    {8, "jitter_slider", Real, &V::jitter, 152, kStore},
    {11, "n_multi_slider", Real, &V::njitter, 7},
    {111, "n_multi_slider", Real, &V::ncubicintermediates, 230},
    {104, "damping_slider", Percent, &V::damping, 24},
    {99, "mouse_pressure_slider", Percent, &V::mouse_pressure, 62},
    {100, "mouse_tilt_slider", Degrees, ScaledField{&V::mouse_tilt, 1.57079f}, 63, kPreview},
    {101, "mouse_bearing_slider", Degrees, ScaledField{&V::mouse_bearing, 6.28318f}, 61, kPreview},
    {102, "mouse_wheel_slider", Percent, &V::mouse_wheel, 64},
    {14, "clone_jitter_amount_slider", Real, &V::clone_jitter_amount, 98},
    {15, "clone_jitter_time_slider", Real, &V::clone_jitter_time_threshold, 101},
    {46, "random_cloning", CheckBox, BehaviorBit{0x10}, 100},
    {18, "use_clone_color", CheckBox, &V::clone_sample, 326},
    {12, "resaturation_slider", Percent, &V::resat, 79},
    {13, "bleed_slider", Percent, &V::bleed, 14},
    {44, "resat_taper_slider", Real, TaperField{}, 44},
    {84, "two_dimensional_well", CheckBox, BehaviorBit{0x40}, 325},
    {166, "multi_color_brush_loading", CheckBox, BehaviorBit{0x200000}, 394},
    {108, "color_variability_type", PopUp, &V::color_variability_type, 111, kStore | kDynamicBrush},
    {35, "hue_variability_slider", Percent, &V::h_jitter, 149, kStore | kDynamicBrush},
    {36, "saturation_variability_slider", Percent, &V::s_jitter, 150, kStore | kDynamicBrush},
    {34, "value_variability_slider", Percent, &V::v_jitter, 151, kStore | kDynamicBrush},
    {133, "liquid_ink_type", PopUp, &V::liquid_ink_type, 52},
    {168, "oil_load_slider", Integer, &V::oil_load, 66},
    {169, "oil_viscosity_slider", Integer, &V::oil_viscosity, 67},
    {170, "oil_blend_slider", Integer, &V::oil_blend, 68},
    {171, "oil_bristling_slider", Integer, &V::oil_bristling, 69},
    {172, "oil_clumpiness_slider", Integer, &V::oil_clumpiness, 70},
    {173, "oil_trailoff_slider", Integer, &V::oil_trailoff, 71},
    {174, "oil_wetness_slider", Integer, &V::oil_wetness, 72},
    {176, "subtractive_color", CheckBox, &V::oil_subtractive, 73},
    {177, "dirty_mode", CheckBox, &V::oil_dirty_mode, 74},
    {119, "impasto_draw_to", PopUp, &V::z_drawing_mask, 216, kMethod},
    {120, "impasto_depth_method", PopUp, &V::z_drawing_type, 215, kMethod},
    {121, "impasto_invert", CheckBox, ImpastoBit{0x4}, 217},
    {122, "impasto_negative_depth", CheckBox, ImpastoBit{0x8}, 218},
    {112, "impasto_depth_slider", Percent, &V::depth, 214},
    {113, "impasto_smoothing_slider", Percent, &V::smoothing, 219},
    {123, "impasto_plow_slider", Percent, &V::plow, 220},
    {142, "wetness_slider", Integer, &V::wetness, 90},
    {143, "pickup_slider", Percent, &V::pickup, 76},
    {144, "dry_rate_slider", Percent, &V::dry_rate, 45},
    {145, "evaporation_threshold_slider", Percent, &V::evaporation_threshold, 46},
    {146, "diffusion_amount_slider", Percent, &V::diffusion_amount, 28},
    {147, "capillary_factor_slider", Real, &V::capillary_factor, 20},
    {148, "grain_soak_in_slider", Percent, &V::grain_soak_in, 51},
    {149, "diffuse_direc_amount_slider", Percent, &V::diffuse_direction_amount, 27},
    {150, "diffuse_accurate", CheckBox, &V::diffuse_accurate, 25},
    {167, "delayed_diffuse", CheckBox, &V::delayed_diffuse, 26},
    {16, "wet_fringe_slider", Real, &V::wet_fringe, 345, kFringe},
    {49, "post_diffuse_slider", Real, &V::post_diffuse, 344},
    {19, "expression_palette_radius", PopUp, &V::radius_animator, 176},
    {85, "expression_size_invert", CheckBox, BehaviorBit{0x8}, 177},
    {20, "expression_palette_jitter", PopUp, &V::jitter_animator, 170},
    {86, "expression_jitter_invert", CheckBox, BehaviorBit{0x80}, 171},
    {21, "expression_palette_penetration", PopUp, &V::grain_animator, 168},
    {88, "expression_grain_invert", CheckBox, BehaviorBit{0x200}, 169},
    {22, "expression_palette_concentration", PopUp, &V::opacity_animator, 172},
    {87, "expression_opacity_invert", CheckBox, BehaviorBit{0x100}, 173},
    {23, "expression_palette_color", PopUp, &V::graduation_animator, 160, kStore},
    {89, "expression_color_invert", CheckBox, BehaviorBit{0x400}, 161},
    {24, "expression_palette_angle", PopUp, &V::angle_animator, 156},
    {90, "expression_angle_invert", CheckBox, BehaviorBit{0x800}, 157},
    {47, "expression_palette_resaturation", PopUp, &V::resat_animator, 174},
    {91, "expression_resaturation_invert", CheckBox, BehaviorBit{0x1000}, 175},
    {48, "expression_palette_bleed", PopUp, &V::bleed_animator, 158},
    {92, "expression_bleed_invert", CheckBox, BehaviorBit{0x2000}, 159},
    {82, "expression_palette_feature_size", PopUp, &V::feature_size_animator, 164},
    {93, "expression_feature_size_invert", CheckBox, BehaviorBit{0x4000}, 165},
    {83, "expression_palette_flow", PopUp, &V::flow_animator, 166},
    {94, "expression_flow_invert", CheckBox, BehaviorBit{0x8000}, 167},
    {114, "expression_palette_depth", PopUp, &V::depth_animator, 162},
    {115, "expression_depth_invert", CheckBox, BehaviorBit{0x10000}, 163},
    {135, "expression_palette_volume", PopUp, &V::volume_animator, 178},
    {136, "expression_volume_invert", CheckBox, BehaviorBit{0x100000}, 179},
    {52, "rank_1", PopUp, &V::rank1_animator, 236},
    {53, "rank_2", PopUp, &V::rank2_animator, 238},
    {54, "rank_3", PopUp, &V::rank3_animator, 240},
    {116, "expression_rank_1_invert", CheckBox, BehaviorBit{0x20000}, 237},
    {117, "expression_rank_2_invert", CheckBox, BehaviorBit{0x40000}, 239},
    {118, "expression_rank_3_invert", CheckBox, BehaviorBit{0x80000}, 241},
    {110, "direction_slider", Percent, AllDirections{}, -1},
    {152, "direction_angle_slider", Percent, &V::direction_angle, 29},
    {153, "direction_bleed_slider", Percent, &V::direction_bleed, 30},
    {154, "direction_color_slider", Percent, &V::direction_color, 31},
    {155, "direction_depth_slider", Percent, &V::direction_depth, 32},
    {156, "direction_feature_slider", Percent, &V::direction_feature, 33},
    {157, "direction_flow_slider", Percent, &V::direction_flow, 34},
    {158, "direction_grain_slider", Percent, &V::direction_grain, 35},
    {159, "direction_jitter_slider", Percent, &V::direction_jitter, 36},
    {160, "direction_opacity_slider", Percent, &V::direction_opacity, 37},
    {161, "direction_rank_slider", Percent, &V::direction_rank, 38},
    {162, "direction_resaturation_slider", Percent, &V::direction_resaturation, 39},
    {163, "direction_size_slider", Percent, &V::direction_size, 40},
    {164, "direction_volume_slider", Percent, &V::direction_volume, 41},
    {179, "deformable_brush", CheckBox, BehaviorBit{0x400000}, 432, kDynamicBrush},
    {180, "fanness_slider", Percent, &V::dm_fanness, 433, kDab | kTransform | kDynamicBrush | kPreview},
    {181, "roundness_slider", Percent, &V::dm_roundness, 434, kDab | kTransform | kDynamicBrush | kPreview},
    {182, "profile_slider", Percent, &V::dm_profile, 435, kDab | kTransform | kDynamicBrush | kPreview},
    {183, "length_slider", Percent, &V::dm_length, 436, kDab | kTransform | kDynamicBrush | kPreview},
    {184, "rigidity_slider", Percent, &V::dm_rigidity, 437, kDab | kTransform | kDynamicBrush | kPreview},
    {185, "friction_slider", Percent, &V::dm_friction, 438, kDab | kTransform | kDynamicBrush | kPreview},
    {186, "height_min_slider", Percent, &V::dm_height_min, 439, kDab | kTransform | kDynamicBrush | kPreview},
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
        return (item != 1 ? ImpastoDrawFlags::DrawColor : 0) | (item > 0 ? ImpastoDrawFlags::DrawDepth : 0);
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
    return control.object == transition_start_object || control.object == transition_finish_object;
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
