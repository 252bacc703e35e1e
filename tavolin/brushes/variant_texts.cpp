#include "tavolin/brushes/variant_texts.h"

#include <charconv>

namespace
{

constexpr std::string_view plugin_prefix = "Plugin-";
constexpr int greatest_plugin_number = 100;
constexpr size_t longest_flag_name = 63;

constexpr VariantName dab_types[] = {
    {0, "Circular"},
    {1, "SinglePixel"},
    {2, "StaticBristle"},
    {3, "Captured"},
    {4, "Eraser"},
    {5, "CamelHair"},
    {6, "Flat"},
    {7, "PaletteKnife"},
    {8, "BristleSpray"},
    {9, "Airbrush"},
    {10, "PixelAirbrush"},
    {11, "LineAirbrush"},
    {12, "Projection"},
    {13, "Rendered"},
    {14, "LiquidInkCamelHair"},
    {15, "LiquidInkFlat"},
    {16, "LiquidInkPaletteKnife"},
    {17, "LiquidInkBristleSpray"},
    {18, "LiquidInkAirbrush"},
    {19, "WaterColorCamelHair"},
    {20, "WaterColorFlat"},
    {21, "WaterColorPaletteKnife"},
    {22, "WaterColorBristleSpray"},
    {23, "WaterColorAirbrush"},
    {24, "BlendCamelHair"},
    {25, "BlendFlat"},
    {26, "DigitalOilTool"},
};

constexpr VariantName paint_methods[] = {
    {1, "FlatOverwrite"},
    {2, "Opacity"},
    {3, "Subtractive"},
    {4, "GrainFlatOpacity"},
    {5, "Plugin--95"}, // without a name of its own
    {6, "GrainPenSubtractive"},
    {7, "GrainThresholdOverwrite"},
    {8, "GrainBandpassOpacity"},
    {9, "GrainBandpassSubtractive"},
    {10, "BandpassSubtractive"},
    {11, "CloneOpacity"},
    {12, "GrainCloneOpacity"},
    {13, "CloneFlatOverwrite"},
    {14, "GrainCloneBandpassOpacity"},
    {15, "Eraser"},
    {16, "MaskColorize"},
    {17, "Drop"},
    {18, "CloneDrop"},
    {19, "RemoveDensity"},
    {20, "IncreaseDensity"},
    {21, "GrainThresholdSubtractive"},
    {22, "GrainWetSubtractive"},
    {23, "WetRemoveDensity"},
    {24, "WetDiffuseSubtractive"},
    {25, "GrainDrop"},
    {26, "HardDrop"},
    {27, "HardGrainDrop"},
    {28, "Frisket"},
    {29, "FlatFrisket"},
    {30, "GrainBandpassOpacityMask"},
    {31, "GrainThresholdOverwriteMask"},
    {32, "GrainPenOpacityMask"},
    {33, "Linoleum"},
    {34, "GrainColorize"},
    {35, "GrainDigitalWetSubtractive"},
    {36, "DigitalWetRemoveDensity"},
    {37, "DigitalWetDiffuseSubtractive"},
    {38, "GrainMarkerSubtractive"},
    {39, "GrainMarkerOpacity"},
};

constexpr VariantName stroke_types[] = {{0, "Single"}, {1, "Multi"}, {2, "Rake"}, {3, "DuridAzar"}};

constexpr VariantName brush_sources[] = {
    {0, "Color"}, {1, "Gradient"}, {2, "GradientRepeat"}, {3, "Pattern"}, {4, "PatternWithMask"}, {5, "PatternOpacity"},
};

constexpr VariantName liquid_ink_types[] = {
    {1, "InkPlusColor"},    {2, "InkOnly"}, {3, "ColorOnly"}, {4, "SoftenInkPlusColor"},      {5, "SoftenInkOnly"},
    {6, "SoftenColorOnly"}, {7, "Resist"},  {8, "Erase"},     {9, "PresoftenedInkPlusColor"},
};

constexpr VariantName dab_profiles[] = {
    {1, "Cusp"},      {2, "Cubic"},   {3, "Linear"},    {4, "Rounded"},     {5, "WaterColor"},
    {6, "Trapezoid"}, {7, "Pencil"},  {8, "SoftRound"}, {9, "PointedRake"}, {10, "FlatRake"},
    {11, "Flat"},     {12, "Chisel"}, {13, "Wedge"},
};

constexpr VariantName impasto_depth_methods[] = {
    {0, "Default"}, {1, "Pen"}, {2, "PenLimit"}, {3, "PenGrain"}, {4, "PenOriginalLum"}, {5, "PenWeaving"},
};

constexpr VariantName color_variability_types[] = {{0, "HSV"}, {1, "RGB"}, {2, "Gradient"}, {3, "ColorSet"}};

constexpr VariantName expression_sources[] = {
    {1, "None"},    {2, "Velocity"}, {3, "Angle"}, {4, "Pressure"}, {5, "Wheel"},       {6, "Tilt"},
    {7, "Bearing"}, {8, "Rotation"}, {9, "Clone"}, {10, "Random"},  {11, "Sequential"},
};

constexpr VariantName clone_types[] = {
    {0, "NoOffsetClone0"},    {1, "NormalClone1"},       {2, "RotateScaleClone2"},      {3, "ScaleClone2"},
    {4, "RotateClone2"},      {5, "RotateMirrorClone2"}, {6, "RotateScaleShearClone3"}, {7, "BilinearClone4"},
    {8, "PerspectiveClone4"},
};

constexpr VariantName dab_flags[] = {
    {0x1, "SinglePixel"},
    {0x2, "NewFormat"},
    {0x4, "PenPicture"},
    {0x8, "PenSpeckle"},
    {0x10, "PenStructuredClone"},
    {0x20, "SaveRestoreDamping"},
    {0x40, "SaveRestoreMouseParams"},
};

constexpr VariantName behavior_flags[] = {
    {0x1, "Grain"},
    {0x2, "BristleModel"},
    {0x4, "RandomGrainLookup"},
    {0x8, "SizeInvert"},
    {0x10, "RandomCloneLookup"},
    {0x20, "FullEdge"},
    {0x200000, "MultiColorBrush"},
    {0x40, "TwoDimensionalWell"},
    {0x80, "JitterInvert"},
    {0x100, "OpacityInvert"},
    {0x200, "GrainInvert"},
    {0x400, "ColorInvert"},
    {0x800, "AngleInvert"},
    {0x1000, "ResaturationInvert"},
    {0x2000, "BleedInvert"},
    {0x4000, "FeatureSizeInvert"},
    {0x8000, "FlowInvert"},
    {0x10000, "DepthInvert"},
    {0x20000, "Rank1Invert"},
    {0x40000, "Rank2Invert"},
    {0x80000, "Rank3Invert"},
    {0x100000, "VolumeInvert"},
    {0x400000, "DeformableBrush"},
};

constexpr VariantName pen_control_flags[] = {
    {0x200, "PluginFloater"},
    {0x100, "PluginBrush"},
    {0x2, "SaveColors"},
    {0x1, "CurrentVariant"},
};

constexpr VariantName impasto_draw_flags[] = {
    {0x8, "Subtract"}, {0x4, "Invert"}, {0x2, "DrawDepth"}, {0x1, "DrawColor"}};

constexpr VariantName clone_flags[] = {
    {0x1, "CloneObeySourceSelection"},
    {0x2, "CloneCopySourceSelection"},
    {0x4, "Clone4PtTiling"},
};

// Named from the highest bit down.
template <size_t count>
constexpr std::array<VariantName, count> names_from_the_top(const char* const (&texts)[count])
{
    std::array<VariantName, count> names{};
    for (size_t i = 0; i < count; ++i)
        names[i] = {int32_t(0x80000000u >> i), texts[i]};
    return names;
}

constexpr auto brush_control_flags = names_from_the_top({
    "SpacingSize",
    "MinSpacing",
    "BristlesNo",
    "DabLocPlacement",
    "CloneLocVar",
    "CloneLocTime",
    "RandBrushGrain",
    "RandCloneSrc",
    "BristleThickness",
    "BristleClumpiness",
    "BristleHairScale",
    "BristleScaleSize",
    "RakeContactAngle",
    "RakeBrushScale",
    "RakeTurnAmount",
    "RakeSpreadBristle",
    "RakeSoftenBrEdge",
    "Resaturation",
    "Bleed",
    "Dryout",
    "Diffusion",
    "WetFringe",
    "HCVar",
    "SCVar",
    "VCVar",
    "UseCloneColor",
    "NozzleScale",
    "UseBrushGrid",
    "AddToMask",
    "CloneType",
    "UseCloneSel",
    "CopyCloneSel",
});

constexpr auto brush_control_flags2 = names_from_the_top({
    "Size",
    "PlusMinusSize",
    "SizeStep",
    "Squeeze",
    "Angle",
    "AngRng",
    "AngStep",
    "4PointCloning",
    "BrushLoading",
    "Damping",
    "ContinuousTimeDeposition",
    "Source",
    "MinSize",
    "Feature",
    "ImpastoDrawTo",
    "ImpastoDrawMethod",
    "ImpastoInvert",
    "ImpastoNegativeDepth",
    "ImpastoDepth",
    "ImpastoSmoothing",
    "ImpastoPlow",
    "AirbrushSpread",
    "AitbrushFlow", // spelled so in every brush file
    "AirbrushMinFlow",
});

bool is_name_character(char c)
{
    return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || c == '-';
}

std::string_view read_flag_token(std::string_view& text)
{
    const size_t length = size_t(std::find_if_not(text.begin(), text.end(), is_name_character) - text.begin());
    const std::string_view token = text.substr(0, length);
    text.remove_prefix(length);
    return token.substr(0, longest_flag_name);
}

} // namespace

const VariantNames dab_type_names = dab_types;
const VariantNames paint_method_names = paint_methods;
const VariantNames stroke_type_names = stroke_types;
const VariantNames brush_source_names = brush_sources;
const VariantNames liquid_ink_type_names = liquid_ink_types;
const VariantNames dab_profile_names = dab_profiles;
const VariantNames impasto_depth_method_names = impasto_depth_methods;
const VariantNames color_variability_type_names = color_variability_types;
const VariantNames expression_source_names = expression_sources;
const VariantNames clone_type_names = clone_types;

const VariantFlagNames dab_flag_names = dab_flags;
const VariantFlagNames behavior_flag_names = behavior_flags;
const VariantFlagNames pen_control_flag_names = pen_control_flags;
const VariantFlagNames impasto_draw_flag_names = impasto_draw_flags;
const VariantFlagNames clone_flag_names = clone_flags;
const VariantFlagNames brush_control_flag_names = brush_control_flags;
const VariantFlagNames brush_control_flag2_names = brush_control_flags2;

std::string variant_name_text(VariantNames names, int32_t value)
{
    const auto found = std::find_if(names.begin(), names.end(), [=](const auto& name) { return name.value == value; });
    return found == names.end() ? std::string() : found->text;
}

std::optional<int32_t> parse_variant_name(VariantNames names, std::string_view text)
{
    const auto found = std::find_if(names.begin(), names.end(), [=](const auto& name) { return text == name.text; });
    if (found == names.end())
        return std::nullopt;
    return found->value;
}

std::string plugin_text(int32_t value, int32_t first)
{
    return std::string(plugin_prefix) + std::to_string(value - first);
}

PluginTextError parse_plugin_text(std::string_view text, int32_t first, int32_t& value)
{
    if (!text.starts_with(plugin_prefix))
        return PluginTextError::NotAPlugin;
    text.remove_prefix(plugin_prefix.size());
    int number = 0;
    const std::from_chars_result result = std::from_chars(text.data(), text.data() + text.size(), number);
    if (result.ptr != text.data() + text.size() || text.starts_with('-'))
        return PluginTextError::NotANumber;
    if (result.ec == std::errc::result_out_of_range || number > greatest_plugin_number)
        return PluginTextError::TooLarge;
    value = first + number;
    return PluginTextError::None;
}

std::string flags_text(VariantFlagNames names, uint32_t value)
{
    std::string text;
    for (const VariantName& name : names) {
        if (value & uint32_t(name.value))
            text += (text.empty() ? "" : "|") + std::string(name.text);
    }
    return text;
}

FlagsError parse_flags(VariantFlagNames names, std::string_view text, uint32_t& value)
{
    FlagsError error = FlagsError::None;
    value = 0;
    for (;;) {
        const std::string_view token = read_flag_token(text);
        if (token.empty())
            break;
        if (const std::optional<int32_t> bit = parse_variant_name(names, token))
            value |= uint32_t(*bit);
        else
            error = FlagsError::UnknownName;
        if (!text.starts_with('|'))
            break;
        text.remove_prefix(1);
    }
    return text.empty() ? error : FlagsError::TextBehind;
}
