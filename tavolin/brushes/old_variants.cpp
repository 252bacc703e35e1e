#include "tavolin/brushes/old_variants.h"

#include "platform/toolbox/text.h"
#include "tavolin/base/toolbox/record_fields.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace
{

using Record = std::span<const uint8_t>;

constexpr size_t name_place = 452;
constexpr int16_t first_with_floats = 6;
constexpr float one = 65536;

enum Place : size_t {
    kDabFlags = 0,
    kBrushTip = 54,
    kControlFlags = 98,
    kControlFlags2 = 102,
    kDabType = 106,
    kIntermediates = 108,
    kVersion = 114,
    kMethod = 116,
    kBehaviorFlags = 118,
    kColourJitter = 138, // of hue, saturation and value
    kCloneJitterAmount = 154,
    kCloneJitterTime = 156,
    kCloneSample = 158,
    kBrushSource = 160,
    kJitterStrokes = 170,
    kStrokeCount = 172,
    kColourVariability = 174,
    kResaturation = 176,
    kBleed = 178,
    kContinuous = 180,
    kWet = 186,
    kSpreadBristles = 187,
    kDepthMethod = 188,
    kDiffusion = 194,
    kTaperingResaturation = 196,
    kDrawingMask = 198,
    kMoreBehaviorFlags = 200,
    kCloneType = 206,
    kCloneFlags = 208,
    kStrokeType = 224,
    kPenControlFlags = 450,
};

struct RealField {
    size_t place;
    float BrushVariant::*value;
};
constexpr RealField reals[] = {
    {2, &BrushVariant::min_radius_fraction}, // older brushes hold the radius itself
    {6, &BrushVariant::radius},
    {10, &BrushVariant::radius_log},
    {14, &BrushVariant::base_angle},
    {18, &BrushVariant::thinness},
    {74, &BrushVariant::delta_angle},
    {78, &BrushVariant::min_angle},
    {82, &BrushVariant::factor},
    {86, &BrushVariant::rand_rad},
    {90, &BrushVariant::speckle_scale},
    {94, &BrushVariant::scale_size},
    {110, &BrushVariant::direction},
    {120, &BrushVariant::grain},
    {124, &BrushVariant::advance},
    {128, &BrushVariant::min_advance},
    {132, &BrushVariant::jitter},
    {182, &BrushVariant::opacity},
    {190, &BrushVariant::wet_fringe},
    {202, &BrushVariant::contact_angle},
    {210, &BrushVariant::bristle_scale},
    {214, &BrushVariant::turn},
    {218, &BrushVariant::resat_taper_dist},
};
constexpr RealField newer_reals[] = {
    {22, &BrushVariant::spread},         {30, &BrushVariant::flow},         {34, &BrushVariant::min_flow},
    {38, &BrushVariant::mouse_pressure}, {42, &BrushVariant::mouse_tilt},   {46, &BrushVariant::mouse_bearing},
    {50, &BrushVariant::mouse_wheel},    {66, &BrushVariant::feature_size}, {70, &BrushVariant::damping},
    {162, &BrushVariant::smoothing},     {166, &BrushVariant::depth},       {426, &BrushVariant::plow},
};

struct ExpressionField {
    size_t place;
    ExpressionSource BrushVariant::*source;
};
constexpr ExpressionField expressions[] = {
    {150, &BrushVariant::feature_size_animator}, {151, &BrushVariant::radius_animator},
    {152, &BrushVariant::flow_animator},         {153, &BrushVariant::jitter_animator},
    {161, &BrushVariant::grain_animator},        {175, &BrushVariant::graduation_animator},
    {181, &BrushVariant::opacity_animator},      {189, &BrushVariant::angle_animator},
    {199, &BrushVariant::rank1_animator},        {201, &BrushVariant::rank2_animator},
    {207, &BrushVariant::bleed_animator},        {209, &BrushVariant::resat_animator},
    {222, &BrushVariant::depth_animator},        {223, &BrushVariant::rank3_animator},
};

float real_at(Record record, size_t place, bool is_float)
{
    const float value = is_float ? get_native<float>(record, place) : float(get_native<int32_t>(record, place)) / one;
    return std::isfinite(value) ? value : 0;
}

template <class Kind>
Kind kind_of(int number, Kind first, Kind last, Kind otherwise)
{
    return number >= int(first) && number <= int(last) ? Kind(number) : otherwise;
}

void read_kinds(Record record, BrushVariant& variant)
{
    const auto word = [&](Place place) { return get_native<int16_t>(record, place); };
    variant.dab_type = kind_of(word(kDabType), DabType::Circular, DabType::DigitalOilTool, DabType::Circular);
    variant.pen_type = kind_of(word(kMethod), PaintMethod(0), PaintMethod::GrainMarkerOpacity, PaintMethod::Opacity);
    variant.stroke_type = kind_of(word(kStrokeType), StrokeType::Single, StrokeType::DuridAzar, StrokeType::Single);
    variant.profile = kind_of(word(kBrushTip), DabProfile::Cusp, DabProfile::Wedge, DabProfile::Cubic);
    variant.brush_source =
        kind_of(record[kBrushSource], BrushSource::Color, BrushSource::PatternOpacity, BrushSource::Color);
    variant.color_variability_type = kind_of(record[kColourVariability], ColorVariabilityType::HSV,
                                             ColorVariabilityType::ColorSet, ColorVariabilityType::HSV);
    variant.clone_type =
        kind_of(record[kCloneType], CloneType::NoOffsetClone0, CloneType::PerspectiveClone4, CloneType::NoOffsetClone0);
    variant.z_drawing_type = ImpastoDepthMethod(record[kDepthMethod]);
    for (const auto& [place, source] : expressions)
        variant.*source = ExpressionSource(record[place]);
}

void read_flags(Record record, BrushVariant& variant)
{
    variant.dab_flags = get_native<uint16_t>(record, kDabFlags);
    variant.behavior_flags = get_native<uint16_t>(record, kBehaviorFlags) | uint32_t(record[kMoreBehaviorFlags] & 0xF)
                                                                                << 16;
    variant.pen_control_flags = get_native<uint16_t>(record, kPenControlFlags);
    variant.brush_control_flags = get_native<uint32_t>(record, kControlFlags);
    variant.brush_control_flags2 = get_native<uint32_t>(record, kControlFlags2);
    variant.z_drawing_mask = record[kDrawingMask];
    variant.clone_flags = record[kCloneFlags];
    variant.clone_sample = record[kCloneSample];
    variant.jitter_strokes = record[kJitterStrokes];
    variant.continuous_time_deposition = record[kContinuous];
    variant.wet = record[kWet];
    variant.pressure_radius = record[kSpreadBristles];
    variant.tapering_resat = record[kTaperingResaturation];
}

// Fixed-point numbers in brushes of every age, from 0 to 1.
float colour_jitter(Record record, int channel)
{
    const auto value = get_native<int32_t>(record, kColourJitter + 4 * size_t(channel));
    return value >= 0 && value <= int32_t(one) ? float(value) / one : 0;
}

void read_numbers(Record record, BrushVariant& variant)
{
    const bool floats = variant.version_number >= first_with_floats;
    for (const auto& [place, value] : reals)
        variant.*value = real_at(record, place, floats);
    if (floats)
        for (const auto& [place, value] : newer_reals)
            variant.*value = real_at(record, place, true);
    variant.h_jitter = colour_jitter(record, 0);
    variant.s_jitter = colour_jitter(record, 1);
    variant.v_jitter = colour_jitter(record, 2);
    variant.resat = float(0xFFFF - get_native<uint16_t>(record, kResaturation)) / one;
    variant.bleed = float(get_native<uint16_t>(record, kBleed)) / one;
    variant.ncubicintermediates = get_native<int16_t>(record, kIntermediates);
    variant.njitter = get_native<int16_t>(record, kStrokeCount);
    variant.clone_jitter_amount = get_native<int16_t>(record, kCloneJitterAmount);
    variant.clone_jitter_time_threshold = get_native<int16_t>(record, kCloneJitterTime);
    variant.post_diffuse = get_native<int16_t>(record, kDiffusion);
}

// --- What each version added

void upgrade_method(BrushVariant& variant)
{
    constexpr int methods[] = {0, 2, 3, 1, 1, 5, 6, 9, 8};
    const int old = (variant.behavior_flags & BehaviorFlags::Grain ? 4 : 0) + int(variant.pen_type);
    if (old >= 1 && old <= 8)
        variant.pen_type = PaintMethod(methods[old]);
}

void add_speckles(BrushVariant& variant)
{
    variant.factor = 0.25F;
    variant.rand_rad = 0.5F;
    variant.speckle_scale = 5;
    variant.scale_size = 0;
}

void add_stroke_types(BrushVariant& variant)
{
    variant.stroke_type = variant.dab_flags & DabFlags::PenStructuredClone       ? StrokeType::DuridAzar
                          : variant.behavior_flags & BehaviorFlags::BristleModel ? StrokeType::Rake
                          : variant.jitter_strokes                               ? StrokeType::Multi
                                                                                 : StrokeType::Single;
    variant.clone_type = CloneType::NoOffsetClone0;
}

void add_dynamic_brushes(BrushVariant& variant)
{
    variant.dab_type = variant.dab_flags & DabFlags::SinglePixel  ? DabType::SinglePixel
                       : variant.dab_flags & DabFlags::PenSpeckle ? DabType::StaticBristle
                       : variant.dab_flags & DabFlags::PenPicture ? DabType::Captured
                                                                  : DabType::Circular;
    variant.dab_flags &= ~(DabFlags::SaveRestoreDamping | DabFlags::SaveRestoreMouseParams);
    variant.behavior_flags &= 0x37;
    variant.spread = 0.68F;
    variant.flow = 400;
    variant.min_flow = 0;
    variant.mouse_pressure = variant.mouse_wheel = 1;
    variant.mouse_tilt = variant.mouse_bearing = 0;
    variant.feature_size = 1;
    variant.damping = 0.5F;
    variant.color_variability_type = ColorVariabilityType::HSV;
    variant.brush_source = BrushSource::Color;
    variant.continuous_time_deposition = false;
    variant.ncubicintermediates = 0;
    variant.z_drawing_type = ImpastoDepthMethod::Pen;
    variant.z_drawing_mask = ImpastoDrawFlags::DrawColor;
    variant.min_radius_fraction /= variant.radius;
    variant.direction = 0;
    variant.smoothing = variant.depth = variant.plow = 1;
    for (const auto& [place, source] : expressions)
        if (variant.*source > ExpressionSource::Pressure)
            variant.*source = ExpressionSource(uint8_t(variant.*source) + 1);
    variant.feature_size_animator = variant.flow_animator = ExpressionSource::None;
}

void add_wet_media(BrushVariant& variant)
{
    variant.volume = 1.2F;
    variant.liquid_ink_type = LiquidInkType::InkPlusColor;
    variant.min_volume = variant.min_feature_size = 1;
    variant.smoothness = 1.42F;
    variant.random_size = variant.random_volume = 0.3F;
    variant.bristle_random_size = 0.7F;
    variant.bristle_random_volume = 0.6F;
    variant.bristle_fraction = 0.42F;
    variant.wetness = 38;
    variant.diffuse_accurate = true;
    variant.pickup = variant.grain_soak_in = variant.diffuse_direction_amount = 0;
    variant.dry_rate = 0.03F;
    variant.evaporation_threshold = 0.53F;
    variant.diffusion_amount = 0.87F;
    variant.capillary_factor = 0.005F;
    variant.diffuse_direction = 1.5F * std::numbers::pi_v<float>;
    constexpr int moved = int(PaintMethod::GrainDigitalWetSubtractive) - int(PaintMethod::GrainWetSubtractive);
    if (variant.pen_type >= PaintMethod::GrainWetSubtractive && variant.pen_type <= PaintMethod::WetDiffuseSubtractive)
        variant.pen_type = PaintMethod(int(variant.pen_type) + moved);
}

void add_directions(BrushVariant& variant)
{
    variant.delayed_diffuse = true;
    for (float BrushVariant::*const value :
         {&BrushVariant::direction_angle, &BrushVariant::direction_bleed, &BrushVariant::direction_color,
          &BrushVariant::direction_depth, &BrushVariant::direction_feature, &BrushVariant::direction_flow,
          &BrushVariant::direction_grain, &BrushVariant::direction_jitter, &BrushVariant::direction_opacity,
          &BrushVariant::direction_rank, &BrushVariant::direction_resaturation, &BrushVariant::direction_size,
          &BrushVariant::direction_volume})
        variant.*value = variant.direction;
}

void add_oils(BrushVariant& variant)
{
    variant.oil_load = 0.35F;
    variant.oil_viscosity = 0.2F;
    variant.oil_blend = variant.oil_clumpiness = 0.25F;
    variant.oil_bristling = 1;
    variant.oil_wetness = variant.oil_trailoff = 0.5F;
    variant.oil_profile = DabProfile::SoftRound;
}

void add_deformable_tips(BrushVariant& variant)
{
    variant.dm_fanness = 0.1F;
    variant.dm_roundness = variant.dm_profile = 1;
    variant.dm_length = 3;
    variant.dm_rigidity = variant.dm_friction = variant.dm_height_min = 0.5F;
    variant.max_feature_map = 20;
    variant.min_feature_rad = 1;
    variant.max_feature_rad = 100;
    variant.min_x_squeeze = variant.min_y_squeeze = variant.max_x_squeeze = variant.max_y_squeeze = 1;
    variant.squeeze_log = 2;
    variant.max_grain = variant.velocity_bias = 1;
    variant.brush_tracking_vscale = 4;
    variant.brush_tracking_vpower = 1.3887329F;
    variant.brush_tracking_pscale = 0.28F;
    variant.brush_tracking_ppower = 2.23F;
}

void upgrade_variant(BrushVariant& variant)
{
    const int version = variant.version_number;
    if (version == 6)
        variant.dab_flags |= DabFlags::SaveRestoreDamping | DabFlags::SaveRestoreMouseParams;
    if (version == 0)
        upgrade_method(variant);
    if (version <= 2) {
        variant.opacity = variant.grain;
        variant.opacity_animator = variant.grain_animator;
    }
    if (variant.factor == 0)
        add_speckles(variant);
    if (version < 5)
        add_stroke_types(variant);
    if (version <= 5)
        add_dynamic_brushes(variant);
    if (version <= 6)
        add_wet_media(variant);
    if (version < 8)
        add_directions(variant);
    if (version < 9)
        add_oils(variant);
    if (version < 10)
        add_deformable_tips(variant);
    variant.version_number = BrushVariant::written_version;
}

void mend(BrushVariant& variant)
{
    const auto within = [](float value, float most) { return value >= 0 && value <= most; };
    const bool sound_depth =
        variant.z_drawing_type >= ImpastoDepthMethod::Pen && variant.z_drawing_type <= ImpastoDepthMethod::PenWeaving;
    if (!within(variant.smoothing, 2) || !within(variant.depth, 3) || !within(variant.plow, 1) || !sound_depth) {
        variant.smoothing = variant.depth = variant.plow = 1;
        variant.z_drawing_type = ImpastoDepthMethod::Pen;
        variant.z_drawing_mask = ImpastoDrawFlags::DrawColor;
    }
    for (const auto& [place, source] : expressions) {
        const bool of_rank = source == &BrushVariant::rank1_animator || source == &BrushVariant::rank2_animator ||
                             source == &BrushVariant::rank3_animator;
        if (variant.*source < ExpressionSource::None ||
            variant.*source > (of_rank ? ExpressionSource::Sequential : ExpressionSource::Random))
            variant.*source = ExpressionSource::None;
    }
    if (variant.thinness <= 0)
        variant.thinness = 1;
    if (variant.pen_type < PaintMethod::FlatOverwrite)
        variant.pen_type = PaintMethod::Opacity;
    variant.min_radius_fraction = std::clamp(variant.min_radius_fraction, 0.0F, 1.0F);
    variant.pen_control_flags = 0; // neither colours nor plug-ins come along
}

} // namespace

std::optional<BrushVariant> convert_old_variant(Record record)
{
    constexpr float largest_radius = 10000;
    if (record.size() <= name_place)
        return {};
    BrushVariant variant;
    variant.version_number = get_native<int16_t>(record, kVersion);
    if (variant.version_number < 0 || variant.version_number > BrushVariant::written_version)
        return {};
    read_kinds(record, variant);
    read_flags(record, variant);
    read_numbers(record, variant);
    if (variant.radius <= 0 || variant.radius > largest_radius)
        return {};
    variant.variant_name = old_variant_name(record);
    upgrade_variant(variant);
    mend(variant);
    return variant;
}

std::string old_variant_name(Record record)
{
    if (record.size() <= name_place)
        return {};
    uint8_t name[256];
    name[0] = uint8_t(std::min(size_t(record[name_place]), record.size() - name_place - 1));
    std::copy_n(record.begin() + name_place + 1, name[0], name + 1);
    return wide_to_utf8(pascal_to_wide(name));
}

bool old_variant_was_current(Record record)
{
    return record.size() > name_place &&
           get_native<uint16_t>(record, kPenControlFlags) & PenControlFlags::CurrentVariant;
}
