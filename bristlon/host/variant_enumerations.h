#pragma once

#include <cstdint>

// The kinds, methods and option bits of a brush variant. The numbers are stored in scripts; brush files
// store the names.

enum class DabType : int32_t {
    Circular = 0,
    SinglePixel = 1,
    StaticBristle = 2,
    Captured = 3,
    Eraser = 4,
    CamelHair = 5,
    Flat = 6,
    PaletteKnife = 7,
    BristleSpray = 8,
    Airbrush = 9,
    PixelAirbrush = 10,
    LineAirbrush = 11,
    Projection = 12,
    Rendered = 13,
    LiquidInkCamelHair = 14,
    LiquidInkFlat = 15,
    LiquidInkPaletteKnife = 16,
    LiquidInkBristleSpray = 17,
    LiquidInkAirbrush = 18,
    WaterColorCamelHair = 19,
    WaterColorFlat = 20,
    WaterColorPaletteKnife = 21,
    WaterColorBristleSpray = 22,
    WaterColorAirbrush = 23,
    BlendCamelHair = 24,
    BlendFlat = 25,
    DigitalOilTool = 26,
};

// Classic dabs are bitmaps; all others are drawn by a dynamic brush.
constexpr bool is_classic_dab(DabType type)
{
    return type >= DabType::Circular && type <= DabType::Eraser;
}
constexpr bool is_liquid_ink_dab_type(DabType type)
{
    return type >= DabType::LiquidInkCamelHair && type <= DabType::LiquidInkAirbrush;
}
constexpr bool is_water_color_dab(DabType type)
{
    return type >= DabType::WaterColorCamelHair && type <= DabType::WaterColorAirbrush;
}

// Method n of the brush plug-ins is first_plugin_method + n.
enum class PaintMethod : int16_t {
    FlatOverwrite = 1,
    Opacity = 2,
    Subtractive = 3,
    GrainFlatOpacity = 4,
    GrainPenOpacity = 5,
    GrainPenSubtractive = 6,
    GrainThresholdOverwrite = 7,
    GrainBandpassOpacity = 8,
    GrainBandpassSubtractive = 9,
    BandpassSubtractive = 10,
    CloneOpacity = 11,
    GrainCloneOpacity = 12,
    CloneFlatOverwrite = 13,
    GrainCloneBandpassOpacity = 14,
    Eraser = 15,
    MaskColorize = 16,
    Drop = 17,
    CloneDrop = 18,
    RemoveDensity = 19,
    IncreaseDensity = 20,
    GrainThresholdSubtractive = 21,
    GrainWetSubtractive = 22,
    WetRemoveDensity = 23,
    WetDiffuseSubtractive = 24,
    GrainDrop = 25,
    HardDrop = 26,
    HardGrainDrop = 27,
    Frisket = 28,
    FlatFrisket = 29,
    GrainBandpassOpacityMask = 30,
    GrainThresholdOverwriteMask = 31,
    GrainPenOpacityMask = 32,
    Linoleum = 33,
    GrainColorize = 34,
    GrainDigitalWetSubtractive = 35,
    DigitalWetRemoveDensity = 36,
    DigitalWetDiffuseSubtractive = 37,
    GrainMarkerSubtractive = 38,
    GrainMarkerOpacity = 39,
};
constexpr int16_t first_plugin_method = 100;

// Methods that paint into the wet layer of the picture.
constexpr bool is_digital_wet_method(PaintMethod method)
{
    return method >= PaintMethod::GrainDigitalWetSubtractive && method <= PaintMethod::GrainMarkerOpacity;
}
constexpr bool is_marker_method(PaintMethod method)
{
    return method == PaintMethod::GrainMarkerSubtractive || method == PaintMethod::GrainMarkerOpacity;
}

// Stroke n of the brush plug-ins is first_plugin_stroke + n.
enum class StrokeType : int16_t { Single = 0, Multi = 1, Rake = 2, DuridAzar = 3 };
constexpr int16_t first_plugin_stroke = 10;

// What the dab paints with.
enum class BrushSource : uint16_t {
    Color = 0,
    Gradient = 1,
    GradientRepeat = 2,
    Pattern = 3,
    PatternWithMask = 4,
    PatternOpacity = 5,
};

enum class LiquidInkType : int16_t {
    InkPlusColor = 1,
    InkOnly = 2,
    ColorOnly = 3,
    SoftenInkPlusColor = 4,
    SoftenInkOnly = 5,
    SoftenColorOnly = 6,
    Resist = 7,
    Erase = 8,
    PresoftenedInkPlusColor = 9,
};

enum class DabProfile : uint32_t {
    Cusp = 1,
    Cubic = 2,
    Linear = 3,
    Rounded = 4,
    WaterColor = 5,
    Trapezoid = 6,
    Pencil = 7,
    SoftRound = 8,
    PointedRake = 9,
    FlatRake = 10,
    Flat = 11,
    Chisel = 12,
    Wedge = 13,
};

enum class ImpastoDepthMethod : uint16_t {
    Default = 0,
    Pen = 1,
    PenLimit = 2,
    PenGrain = 3,
    PenOriginalLum = 4,
    PenWeaving = 5,
};

enum class ColorVariabilityType : uint16_t { HSV = 0, RGB = 1, Gradient = 2, ColorSet = 3 };

// What drives a value along the stroke.
enum class ExpressionSource : uint8_t {
    None = 1,
    Velocity = 2,
    Angle = 3,
    Pressure = 4,
    Wheel = 5,
    Tilt = 6,
    Bearing = 7,
    Rotation = 8,
    Clone = 9,
    Random = 10,
    Sequential = 11,
};

// The last digit is the number of clone points that the mapping uses.
enum class CloneType : uint8_t {
    NoOffsetClone0 = 0,
    NormalClone1 = 1,
    RotateScaleClone2 = 2,
    ScaleClone2 = 3,
    RotateClone2 = 4,
    RotateMirrorClone2 = 5,
    RotateScaleShearClone3 = 6,
    BilinearClone4 = 7,
    PerspectiveClone4 = 8,
};

struct DabFlags {
    static constexpr uint32_t SinglePixel = 0x1;
    static constexpr uint32_t NewFormat = 0x2;
    static constexpr uint32_t PenPicture = 0x4;
    static constexpr uint32_t PenSpeckle = 0x8;
    static constexpr uint32_t PenStructuredClone = 0x10;
    static constexpr uint32_t SaveRestoreDamping = 0x20;
    static constexpr uint32_t SaveRestoreMouseParams = 0x40;
};

struct BehaviorFlags {
    static constexpr uint32_t Grain = 0x1;
    static constexpr uint32_t BristleModel = 0x2;
    static constexpr uint32_t RandomGrainLookup = 0x4;
    static constexpr uint32_t SizeInvert = 0x8;
    static constexpr uint32_t RandomCloneLookup = 0x10;
    static constexpr uint32_t FullEdge = 0x20;
    static constexpr uint32_t TwoDimensionalWell = 0x40;
    static constexpr uint32_t JitterInvert = 0x80;
    static constexpr uint32_t OpacityInvert = 0x100;
    static constexpr uint32_t GrainInvert = 0x200;
    static constexpr uint32_t ColorInvert = 0x400;
    static constexpr uint32_t AngleInvert = 0x800;
    static constexpr uint32_t ResaturationInvert = 0x1000;
    static constexpr uint32_t BleedInvert = 0x2000;
    static constexpr uint32_t FeatureSizeInvert = 0x4000;
    static constexpr uint32_t FlowInvert = 0x8000;
    static constexpr uint32_t DepthInvert = 0x10000;
    static constexpr uint32_t Rank1Invert = 0x20000;
    static constexpr uint32_t Rank2Invert = 0x40000;
    static constexpr uint32_t Rank3Invert = 0x80000;
    static constexpr uint32_t VolumeInvert = 0x100000;
    static constexpr uint32_t MultiColorBrush = 0x200000;
    static constexpr uint32_t DeformableBrush = 0x400000;
};

struct PenControlFlags {
    static constexpr uint32_t CurrentVariant = 0x1;
    static constexpr uint32_t SaveColors = 0x2;
    static constexpr uint32_t PluginBrush = 0x100;
    static constexpr uint32_t PluginFloater = 0x200;
};

struct ImpastoDrawFlags {
    static constexpr uint16_t DrawColor = 0x1;
    static constexpr uint16_t DrawDepth = 0x2;
    static constexpr uint16_t Invert = 0x4;
    static constexpr uint16_t Subtract = 0x8;
};

struct CloneFlags {
    static constexpr uint8_t CloneObeySourceSelection = 0x1;
    static constexpr uint8_t CloneCopySourceSelection = 0x2;
    static constexpr uint8_t Clone4PtTiling = 0x4;
};
