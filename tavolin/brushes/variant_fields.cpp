#include "tavolin/brushes/variant_fields.h"

#include "nxcore/strings/characters.h"
#include "tavolin/brushes/variant_texts.h"

#include <charconv>
#include <numbers>

namespace
{

using V = BrushVariant;
using Error = VariantXmlError;

enum Section {
    kFormat,
    kType,
    kShape,
    kApplication,
    kPath,
    kColour,
    kCloning,
    kWell,
    kExpressions,
    kPlugIns,
    kCustomization,
    kClassic,
};

// --- Numbers

bool is_digit(char c)
{
    return c >= '0' && c <= '9';
}

// Takes the digits at the front; false when there are none.
bool take_digits(std::string_view& text)
{
    const size_t count = size_t(std::find_if_not(text.begin(), text.end(), is_digit) - text.begin());
    text.remove_prefix(count);
    return count > 0;
}

// An exponent always makes the number smaller, with a sign or without.
Error parse_real(std::string_view text, double& value)
{
    constexpr int greatest_exponent = 35;
    const std::string_view whole = text;
    if (text.starts_with('-'))
        text.remove_prefix(1);
    bool any_digit = take_digits(text);
    if (text.starts_with('.')) {
        text.remove_prefix(1);
        any_digit |= take_digits(text);
    }
    if (!any_digit)
        return Error::BadNumber;
    std::from_chars(whole.data(), text.data(), value, std::chars_format::fixed);
    if (text.empty())
        return Error::None;
    if (text.front() != 'E' && text.front() != 'e')
        return Error::BadNumber;
    text.remove_prefix(1);
    if (text.starts_with('-'))
        text.remove_prefix(1);
    int exponent = 0;
    const std::from_chars_result result = std::from_chars(text.data(), text.data() + text.size(), exponent);
    if (text.empty() || !is_digit(text.front()) || result.ptr != text.data() + text.size())
        return Error::BadNumber;
    if (result.ec != std::errc{} || exponent > greatest_exponent)
        return Error::ExponentTooLarge;
    value /= std::pow(10.0, exponent);
    return Error::None;
}

Error parse_integer(std::string_view text, int16_t& value)
{
    std::string_view digits = text;
    if (digits.starts_with('-'))
        digits.remove_prefix(1);
    if (!take_digits(digits) || !digits.empty())
        return Error::BadInteger;
    const std::from_chars_result result = std::from_chars(text.data(), text.data() + text.size(), value);
    return result.ec == std::errc{} ? Error::None : Error::IntegerTooLarge;
}

// --- One function for each form of value. `missing` tells what an older definition means.

template <class Value>
std::function<void(V&)> set_to(Value V::*field, std::optional<Value> missing)
{
    if (!missing)
        return nullptr;
    return [=](V& variant) { variant.*field = *missing; };
}

bool float_differs(float a, float b)
{
    return std::fabs(a - b) > 0.00001f;
}

template <class Value>
std::function<bool(const V&, const V&)> differs_in(Value V::*field)
{
    return [=](const V& one, const V& other) {
        if constexpr (std::is_same_v<Value, float>)
            return float_differs(one.*field, other.*field);
        else
            return one.*field != other.*field;
    };
}

VariantField real(Section section, const char* name, float V::*field, int digits,
                  std::optional<float> missing = std::nullopt, double unit = 1)
{
    return {section,
            name,
            [=](const V& variant) { return format_number_trimmed(variant.*field / unit, digits); },
            [=](V& variant, const std::string& text) {
                double value = 0;
                const Error error = parse_real(text, value);
                if (error == Error::None)
                    variant.*field = float(value * unit);
                return error;
            },
            set_to(field, missing),
            differs_in(field)};
}

VariantField degrees(Section section, const char* name, float V::*field, std::optional<float> missing = std::nullopt)
{
    return real(section, name, field, 1, missing, std::numbers::pi / 180);
}

// The size controls keep the logarithm, in 16.16; only sizes that they can show come back the same.
float size_that_controls_show(double radius)
{
    if (radius <= 0)
        return 0;
    const double logarithm = std::floor(std::log(radius) * 65536 + 0.5) / 65536;
    return float(std::floor(std::exp(logarithm) * 65536 + 0.5) / 65536);
}

VariantField radius_field()
{
    VariantField field = real(kShape, "radius", &V::radius, 2);
    const auto read = field.read;
    field.read = [=](V& variant, const std::string& text) {
        const Error error = read(variant, text);
        variant.radius = size_that_controls_show(variant.radius);
        return error;
    };
    field.write = [](const V& variant) {
        constexpr float least_shown = 0.005f;
        return format_number_trimmed(variant.radius, variant.radius < least_shown ? 6 : 2);
    };
    return field;
}

template <class Integer>
VariantField integer(Section section, const char* name, Integer V::*field,
                     std::optional<Integer> missing = std::nullopt)
{
    return {section,
            name,
            [=](const V& variant) { return std::to_string(int16_t(variant.*field)); },
            [=](V& variant, const std::string& text) {
                int16_t value = 0;
                const Error error = parse_integer(text, value);
                if (error == Error::None)
                    variant.*field = Integer(value);
                return error;
            },
            set_to(field, missing),
            differs_in(field)};
}

VariantField boolean(Section section, const char* name, bool V::*field, std::optional<bool> missing = std::nullopt)
{
    return {section,
            name,
            [=](const V& variant) { return std::string(variant.*field ? "True" : "False"); },
            [=](V& variant, const std::string& text) {
                if (text != "True" && text != "False")
                    return Error::BadBoolean;
                variant.*field = text == "True";
                return Error::None;
            },
            set_to(field, missing),
            differs_in(field)};
}

template <class Enumeration>
VariantField named(Section section, const char* name, Enumeration V::*field, VariantNames names, Error unknown,
                   Enumeration unnamed = Enumeration{}, std::optional<Enumeration> missing = std::nullopt)
{
    return {section,
            name,
            [=](const V& variant) {
                const std::string text = variant_name_text(names, int32_t(variant.*field));
                return text.empty() ? variant_name_text(names, int32_t(unnamed)) : text;
            },
            [=](V& variant, const std::string& text) {
                const std::optional<int32_t> value = parse_variant_name(names, text);
                if (!value)
                    return unknown;
                variant.*field = Enumeration(*value);
                return Error::None;
            },
            set_to(field, missing),
            differs_in(field)};
}

VariantField dab_type_field()
{
    VariantField field = named(kType, "dab-type", &V::dab_type, dab_type_names, Error::BadDabType);
    const auto read = field.read;
    field.read = [=](V& variant, const std::string& text) {
        if (!text.empty())
            return read(variant, text);
        variant.dab_type = DabType::BlendCamelHair;
        return Error::None;
    };
    return field;
}

// Methods and strokes, which plug-ins add to.
template <class Enumeration>
VariantField pluggable(const char* name, Enumeration V::*field, VariantNames names, int32_t first_plugin, Error unknown,
                       Error bad_number)
{
    return {kType,
            name,
            [=](const V& variant) {
                const std::string text = variant_name_text(names, int32_t(variant.*field));
                return text.empty() ? plugin_text(int32_t(variant.*field), first_plugin) : text;
            },
            [=](V& variant, const std::string& text) {
                if (const std::optional<int32_t> value = parse_variant_name(names, text)) {
                    variant.*field = Enumeration(*value);
                    return Error::None;
                }
                int32_t value = 0;
                switch (parse_plugin_text(text, first_plugin, value)) {
                case PluginTextError::None:
                    variant.*field = Enumeration(value);
                    return Error::None;
                case PluginTextError::NotANumber:
                    return bad_number;
                case PluginTextError::TooLarge:
                    return Error(int(bad_number) + 1);
                default:
                    return unknown;
                }
            },
            nullptr,
            differs_in(field)};
}

template <class Word>
VariantField flags(Section section, const char* name, Word V::*field, VariantFlagNames names, Error unknown)
{
    return {section,
            name,
            [=](const V& variant) { return flags_text(names, variant.*field); },
            [=](V& variant, const std::string& text) {
                uint32_t value = 0;
                const FlagsError error = parse_flags(names, text, value);
                if (error == FlagsError::TextBehind)
                    return Error(int(unknown) + 1);
                variant.*field = Word(value);
                return error == FlagsError::UnknownName ? unknown : Error::None;
            },
            nullptr,
            differs_in(field)};
}

VariantField expression(const char* name, ExpressionSource V::*field)
{
    return named(kExpressions, name, field, expression_source_names, Error::BadExpression, ExpressionSource::None);
}

VariantField colour(const char* name, uint32_t V::*field)
{
    return {kColour,
            name,
            [=](const V& variant) {
                const uint32_t rgb = variant.*field;
                return "(" + std::to_string(rgb >> 16 & 0xFF) + "," + std::to_string(rgb >> 8 & 0xFF) + "," +
                       std::to_string(rgb & 0xFF) + ")";
            },
            [=](V& variant, const std::string& text) {
                uint32_t rgb = 0;
                const char* at = text.data();
                const char* const end = at + text.size();
                for (const char separator : {'(', ',', ','}) {
                    uint32_t part = 256;
                    if (at == end || *at != separator)
                        return Error::BadColour;
                    at = std::from_chars(at + 1, end, part).ptr;
                    if (part > 255)
                        return Error::BadColour;
                    rgb = rgb << 8 | part;
                }
                if (std::string_view(at, size_t(end - at)) != ")")
                    return Error::BadColour;
                variant.*field = rgb;
                return Error::None;
            },
            nullptr,
            differs_in(field)};
}

VariantField text(Section section, const char* name, std::string V::*field, size_t longest)
{
    return {section,
            name,
            [=](const V& variant) { return variant.*field; },
            [=](V& variant, const std::string& value) {
                variant.*field = cut_to_bytes(value, longest);
                return Error::None;
            },
            nullptr,
            differs_in(field)};
}

VariantField code(const char* name, uint32_t V::*field)
{
    const auto is_printable = [](uint8_t byte) { return byte >= 32 && byte <= 126; };
    return {kPlugIns,
            name,
            [=](const V& variant) {
                std::string four;
                for (const int shift : {24, 16, 8, 0}) {
                    const uint8_t byte = uint8_t(variant.*field >> shift);
                    four += is_printable(byte) ? char(byte) : ' ';
                }
                return four;
            },
            [=](V& variant, const std::string& four) {
                if (four.size() > 4)
                    return Error::CodeTooLong;
                if (four.size() < 4 || !std::all_of(four.begin(), four.end(), is_printable))
                    return Error::BadCode;
                uint32_t value = 0;
                for (const char character : four)
                    value = value << 8 | uint8_t(character);
                variant.*field = four == "    " ? 0 : value;
                return Error::None;
            },
            nullptr,
            differs_in(field)};
}

template <size_t size>
VariantField hexadecimal(const char* name, std::array<uint8_t, size> V::*field)
{
    static constexpr std::string_view digits = "0123456789ABCDEF";
    return {kPlugIns,
            name,
            [=](const V& variant) {
                std::string text;
                for (const uint8_t byte : variant.*field)
                    text += {digits[byte >> 4], digits[byte & 15]};
                return text;
            },
            [=](V& variant, const std::string& text) {
                std::array<uint8_t, size> bytes{};
                for (size_t i = 0; i < 2 * size; ++i) {
                    const size_t digit = i < text.size() ? digits.find(text[i]) : std::string_view::npos;
                    if (digit == std::string_view::npos)
                        return Error::BadHexDigit;
                    bytes[i / 2] = uint8_t(bytes[i / 2] << 4 | digit);
                }
                if (text.size() > 2 * size)
                    return Error::HexTooLong;
                variant.*field = bytes;
                return Error::None;
            },
            nullptr,
            differs_in(field)};
}

// --- What older definitions hold beside today's attributes

VariantField only_read(VariantField field)
{
    field.write = nullptr;
    return field;
}

// More than the radius itself would never end.
VariantField min_radius_field()
{
    VariantField field = real(kShape, "min-radius-fraction", &V::min_radius_fraction, 3);
    const auto read = field.read;
    field.read = [=](V& variant, const std::string& text) {
        const Error error = read(variant, text);
        variant.min_radius_fraction = std::clamp(variant.min_radius_fraction, 0.0f, 1.0f);
        return error;
    };
    return field;
}

VariantField ignored(Section section, const char* name)
{
    return {section, name, nullptr, [](V&, const std::string&) { return Error::None; }, [](V&) {}};
}

VariantField version_field()
{
    VariantField field = integer(kFormat, "version-number", &V::version_number);
    field.write = [](const V&) { return std::to_string(V::written_version); };
    return field;
}

std::vector<VariantField> make_fields()
{
    const auto no_table = std::optional<uint16_t>(0xFFFF);
    return {
        integer(kFormat, "substitution-table", &V::substitution_table, no_table),
        integer(kFormat, "substitution-index", &V::substitution_index, no_table),
        version_field(),
        text(kFormat, "variant-name", &V::variant_name, V::max_name_length),

        dab_type_field(),
        flags(kType, "dab-flags", &V::dab_flags, dab_flag_names, Error::BadDabFlags),
        named(kType, "brush-source", &V::brush_source, brush_source_names, Error::BadBrushSource),
        pluggable("stroke-type", &V::stroke_type, stroke_type_names, first_plugin_stroke, Error::BadStrokeType,
                  Error::BadPluginStroke),
        pluggable("pen-type", &V::pen_type, paint_method_names, first_plugin_method, Error::BadMethod,
                  Error::BadPluginMethod),
        named(kType, "liquid-ink-type", &V::liquid_ink_type, liquid_ink_type_names, Error::BadLiquidInkType,
              LiquidInkType::InkPlusColor),
        flags(kType, "behavior-flags", &V::behavior_flags, behavior_flag_names, Error::BadBehaviorFlags),
        flags(kType, "pen-control-flags", &V::pen_control_flags, pen_control_flag_names, Error::BadPenControlFlags),

        radius_field(),
        min_radius_field(),
        real(kShape, "radius-log", &V::radius_log, 3),
        degrees(kShape, "base-angle", &V::base_angle),
        degrees(kShape, "delta-angle", &V::delta_angle),
        degrees(kShape, "min-angle", &V::min_angle),
        real(kShape, "thinness", &V::thinness, 3),
        real(kShape, "min-x-squeeze", &V::min_x_squeeze, 3, 1.0f),
        real(kShape, "min-y-squeeze", &V::min_y_squeeze, 3, 1.0f),
        real(kShape, "max-x-squeeze", &V::max_x_squeeze, 3, 1.0f),
        real(kShape, "max-y-squeeze", &V::max_y_squeeze, 3, 1.0f),
        real(kShape, "squeeze-log", &V::squeeze_log, 3, 2.0f),
        real(kShape, "spread", &V::spread, 4),
        real(kShape, "feature-size", &V::feature_size, 1),
        real(kShape, "min-feature-size", &V::min_feature_size, 3),
        boolean(kShape, "use-feature-map", &V::use_feature_map, false),
        real(kShape, "min-feature-map", &V::min_feature_map, 3, 0.0f),
        real(kShape, "max-feature-map", &V::max_feature_map, 3, 20.0f),
        real(kShape, "min-feature-rad", &V::min_feature_rad, 3, 1.0f),
        real(kShape, "max-feature-rad", &V::max_feature_rad, 3, 100.0f),
        named(kShape, "profile", &V::profile, dab_profile_names, Error::BadProfile),
        named(kShape, "oil-profile", &V::oil_profile, dab_profile_names, Error::BadProfile, DabProfile{},
              std::optional(DabProfile::SoftRound)),
        real(kShape, "wet-fringe", &V::wet_fringe, 3),
        real(kShape, "factor", &V::factor, 3),
        real(kShape, "rand-rad", &V::rand_rad, 3),
        real(kShape, "speckle-scale", &V::speckle_scale, 1),
        real(kShape, "scale-size", &V::scale_size, 3),
        real(kShape, "random-size", &V::random_size, 3),
        real(kShape, "bristle-fraction", &V::bristle_fraction, 3),
        real(kShape, "bristle-random-size", &V::bristle_random_size, 3),
        real(kShape, "dm-fanness", &V::dm_fanness, 3, 0.1f),
        real(kShape, "dm-roundness", &V::dm_roundness, 3, 1.0f),
        real(kShape, "dm-profile", &V::dm_profile, 3, 1.0f),
        real(kShape, "dm-length", &V::dm_length, 3, 3.0f),
        real(kShape, "dm-rigidity", &V::dm_rigidity, 3, 0.5f),
        real(kShape, "dm-friction", &V::dm_friction, 3, 0.5f),
        real(kShape, "dm-height_min", &V::dm_height_min, 3, 0.5f),

        real(kApplication, "opacity", &V::opacity, 3),
        boolean(kApplication, "fixed-opacity", &V::fixed_opacity, false),
        real(kApplication, "grain", &V::grain, 3),
        real(kApplication, "min-grain", &V::min_grain, 3, 0.0f),
        real(kApplication, "max-grain", &V::max_grain, 3, 1.0f),
        named(kApplication, "z-drawing-type", &V::z_drawing_type, impasto_depth_method_names, Error::BadDepthMethod),
        flags(kApplication, "z-drawing-mask", &V::z_drawing_mask, impasto_draw_flag_names, Error::BadDrawFlags),
        real(kApplication, "depth", &V::depth, 3),
        real(kApplication, "smoothing", &V::smoothing, 3),
        real(kApplication, "plow", &V::plow, 3),
        boolean(kApplication, "wet", &V::wet),
        integer(kApplication, "post-diffuse", &V::post_diffuse),
        real(kApplication, "smoothness", &V::smoothness, 3),
        real(kApplication, "volume", &V::volume, 3),
        real(kApplication, "min-volume", &V::min_volume, 3),
        real(kApplication, "random-volume", &V::random_volume, 3),
        real(kApplication, "bristle-random-volume", &V::bristle_random_volume, 3),
        real(kApplication, "wetness", &V::wetness, 1, 38.0f),
        real(kApplication, "pickup", &V::pickup, 3, 0.0f),
        real(kApplication, "dry-rate", &V::dry_rate, 3, 0.03f),
        real(kApplication, "evaporation-threshold", &V::evaporation_threshold, 3, 0.53f),
        real(kApplication, "diffusion-amount", &V::diffusion_amount, 2, 0.87f),
        real(kApplication, "capillary-factor", &V::capillary_factor, 3, 0.005f),
        real(kApplication, "grain-soak-in", &V::grain_soak_in, 3, 0.0f),
        degrees(kApplication, "diffuse-direction", &V::diffuse_direction, 4.712389f),
        real(kApplication, "diffuse-direction-amount", &V::diffuse_direction_amount, 3, 0.0f),
        boolean(kApplication, "diffuse-accurate", &V::diffuse_accurate, true),
        boolean(kApplication, "delayed-diffuse", &V::delayed_diffuse, true),
        real(kApplication, "boost", &V::boost, 3, 0.0f),
        real(kApplication, "transition-start", &V::transition_start, 3, 0.0f),
        real(kApplication, "transition-finish", &V::transition_finish, 3, 1.571f),
        real(kApplication, "oil-load", &V::oil_load, 3, 0.35f),
        real(kApplication, "oil-viscosity", &V::oil_viscosity, 3, 0.2f),
        real(kApplication, "oil-blend", &V::oil_blend, 3, 0.25f),
        real(kApplication, "oil-bristling", &V::oil_bristling, 3, 1.0f),
        real(kApplication, "oil-clumpiness", &V::oil_clumpiness, 3, 0.25f),
        real(kApplication, "oil-trailoff", &V::oil_trailoff, 3, 0.5f),
        real(kApplication, "oil-wetness", &V::oil_wetness, 3, 0.5f),
        boolean(kApplication, "oil-subtractive", &V::oil_subtractive, false),
        boolean(kApplication, "oil-dirty-mode", &V::oil_dirty_mode, false),

        real(kPath, "advance", &V::advance, 3),
        real(kPath, "min-advance", &V::min_advance, 1),
        only_read(real(kPath, "direction", &V::direction, 3, 0.0f)),
        boolean(kPath, "continuous-time-deposition", &V::continuous_time_deposition),
        real(kPath, "flow", &V::flow, 1),
        real(kPath, "min-flow", &V::min_flow, 4),
        real(kPath, "jitter", &V::jitter, 3),
        real(kPath, "damping", &V::damping, 3),
        integer(kPath, "ncubicintermediates", &V::ncubicintermediates),
        boolean(kPath, "jitter-strokes", &V::jitter_strokes),
        integer(kPath, "njitter", &V::njitter),
        boolean(kPath, "pressure-radius", &V::pressure_radius),
        real(kPath, "contact-angle", &V::contact_angle, 4),
        real(kPath, "bristle-scale", &V::bristle_scale, 3),
        real(kPath, "turn", &V::turn, 3),

        named(kColour, "color-variability-type", &V::color_variability_type, color_variability_type_names,
              Error::BadColorVariability),
        real(kColour, "h-jitter", &V::h_jitter, 3),
        real(kColour, "s-jitter", &V::s_jitter, 3),
        real(kColour, "v-jitter", &V::v_jitter, 3),
        colour("foreground-color", &V::foreground_color),
        colour("background-color", &V::background_color),

        boolean(kCloning, "clone-sample", &V::clone_sample),
        integer(kCloning, "clone-jitter-amount", &V::clone_jitter_amount),
        integer(kCloning, "clone-jitter-time-threshold", &V::clone_jitter_time_threshold),
        named(kCloning, "clone-type", &V::clone_type, clone_type_names, Error::BadCloneType),
        flags(kCloning, "clone-flags", &V::clone_flags, clone_flag_names, Error::BadCloneFlags),

        real(kWell, "resat", &V::resat, 3),
        real(kWell, "bleed", &V::bleed, 3),
        real(kWell, "resat-taper-dist", &V::resat_taper_dist, 1),
        boolean(kWell, "tapering-resat", &V::tapering_resat),

        expression("radius-animator", &V::radius_animator),
        expression("angle-animator", &V::angle_animator),
        expression("feature-size-animator", &V::feature_size_animator),
        expression("flow-animator", &V::flow_animator),
        expression("jitter-animator", &V::jitter_animator),
        expression("opacity-animator", &V::opacity_animator),
        expression("grain-animator", &V::grain_animator),
        expression("graduation-animator", &V::graduation_animator),
        expression("bleed-animator", &V::bleed_animator),
        expression("resat-animator", &V::resat_animator),
        expression("depth-animator", &V::depth_animator),
        expression("rank1-animator", &V::rank1_animator),
        expression("rank2-animator", &V::rank2_animator),
        expression("rank3-animator", &V::rank3_animator),
        expression("volume-animator", &V::volume_animator),
        boolean(kExpressions, "use-brush-tracking", &V::use_brush_tracking, false),
        real(kExpressions, "brush-tracking-vscale", &V::brush_tracking_vscale, 3, 4.0f),
        real(kExpressions, "brush-tracking-vpower", &V::brush_tracking_vpower, 3, 1.38873291015625f),
        real(kExpressions, "brush-tracking-pscale", &V::brush_tracking_pscale, 3, 0.28f),
        real(kExpressions, "brush-tracking-ppower", &V::brush_tracking_ppower, 3, 2.23f),
        real(kExpressions, "direction-angle", &V::direction_angle, 3, 0.0f),
        real(kExpressions, "direction-bleed", &V::direction_bleed, 3, 0.0f),
        real(kExpressions, "direction-color", &V::direction_color, 3, 0.0f),
        real(kExpressions, "direction-depth", &V::direction_depth, 3, 0.0f),
        real(kExpressions, "direction-feature", &V::direction_feature, 3, 0.0f),
        real(kExpressions, "direction-flow", &V::direction_flow, 3, 0.0f),
        real(kExpressions, "direction-grain", &V::direction_grain, 3, 0.0f),
        real(kExpressions, "direction-jitter", &V::direction_jitter, 3, 0.0f),
        real(kExpressions, "direction-opacity", &V::direction_opacity, 3, 0.0f),
        real(kExpressions, "direction-rank", &V::direction_rank, 3, 0.0f),
        real(kExpressions, "direction-resaturation", &V::direction_resaturation, 3, 0.0f),
        real(kExpressions, "direction-size", &V::direction_size, 3, 0.0f),
        real(kExpressions, "direction-volume", &V::direction_volume, 3, 0.0f),
        real(kExpressions, "mouse-pressure", &V::mouse_pressure, 3),
        real(kExpressions, "mouse-tilt", &V::mouse_tilt, 3),
        real(kExpressions, "mouse-bearing", &V::mouse_bearing, 3),
        real(kExpressions, "mouse-wheel", &V::mouse_wheel, 3),
        real(kExpressions, "velocity-bias", &V::velocity_bias, 3, 1.0f),

        text(kPlugIns, "pf-identifier", &V::pf_identifier, V::max_identifier_length),
        code("pf-res-type", &V::pf_res_type),
        hexadecimal("pf-private-data", &V::pf_private_data),
        text(kPlugIns, "identifier", &V::identifier, V::max_identifier_length),
        code("res-type", &V::res_type),
        hexadecimal("private-data", &V::private_data),

        flags(kCustomization, "brush-control-flags", &V::brush_control_flags, brush_control_flag_names,
              Error::BadControlFlags),
        flags(kCustomization, "brush-control-flags2", &V::brush_control_flags2, brush_control_flag2_names,
              Error::BadControlFlags2),

        ignored(kClassic, "brush-hash"),
    };
}

} // namespace

std::string format_number_trimmed(double value, int digits)
{
    char buffer[64];
    if (!std::isfinite(value))
        value = 0; // no reader would take it
    const std::to_chars_result result =
        std::to_chars(buffer, buffer + sizeof buffer, value, std::chars_format::fixed, digits);
    std::string text(buffer, result.ptr);
    const size_t point = text.find('.');
    if (point != std::string::npos)
        text.resize(std::max(text.find_last_not_of('0') + 1, point + 2));
    return text;
}

const std::vector<VariantField>& variant_fields()
{
    static const std::vector<VariantField> fields = make_fields();
    return fields;
}

const std::vector<const char*>& variant_section_names()
{
    static const std::vector<const char*> names = {
        "format-control-parameters",
        "brush-type-parameters",
        "physical-brush-parameters",
        "dab-application-parameters",
        "stroke-path-parameters",
        "color-parameters",
        "cloning-parameters",
        "well-parameters",
        "realtime-expression-parameters",
        "plugin-parameters",
        "interface-customization-parameters",
        "daubery-classic",
    };
    return names;
}

bool variant_differs(const BrushVariant& one, const BrushVariant& other)
{
    return std::ranges::any_of(variant_fields(), [&](const VariantField& field) {
        return field.section != kPlugIns && field.differs && field.differs(one, other);
    });
}
