#pragma once

#include "bristlon/host/variant_enumerations.h"

#include <optional>
#include <span>
#include <string>
#include <string_view>

// The names by which brush files and the interface know the kinds and options of a variant.

struct VariantName {
    int32_t value;
    const char* text;
};

// Names of an enumeration by value.
using VariantNames = std::span<const VariantName>;
// Names of option bits, in the order in which they are written.
using VariantFlagNames = std::span<const VariantName>;

extern const VariantNames dab_type_names;
extern const VariantNames paint_method_names;
extern const VariantNames stroke_type_names;
extern const VariantNames brush_source_names;
extern const VariantNames liquid_ink_type_names;
extern const VariantNames dab_profile_names;
extern const VariantNames impasto_depth_method_names;
extern const VariantNames color_variability_type_names;
extern const VariantNames expression_source_names;
extern const VariantNames clone_type_names;

extern const VariantFlagNames dab_flag_names;
extern const VariantFlagNames behavior_flag_names;
extern const VariantFlagNames pen_control_flag_names;
extern const VariantFlagNames impasto_draw_flag_names;
extern const VariantFlagNames clone_flag_names;
extern const VariantFlagNames brush_control_flag_names;
extern const VariantFlagNames brush_control_flag2_names;

// Empty for a value without a name.
std::string variant_name_text(VariantNames names, int32_t value);
std::optional<int32_t> parse_variant_name(VariantNames names, std::string_view text);

// Methods and strokes of plug-ins are written "Plugin-" with their number, which counts from `first`.
std::string plugin_text(int32_t value, int32_t first);
enum class PluginTextError { None, NotAPlugin, NotANumber, TooLarge };
PluginTextError parse_plugin_text(std::string_view text, int32_t first, int32_t& value);

// Names joined by "|".
std::string flags_text(VariantFlagNames names, uint32_t value);
enum class FlagsError { None, UnknownName, TextBehind };
FlagsError parse_flags(VariantFlagNames names, std::string_view text, uint32_t& value); // knows all it can
