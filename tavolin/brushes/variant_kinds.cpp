#include "tavolin/brushes/variant_kinds.h"

namespace
{

using enum PaintMethod;

constexpr PaintMethod buildup_methods[] = {
    Subtractive,
    GrainPenSubtractive,
    GrainBandpassSubtractive,
    BandpassSubtractive,
    RemoveDensity,
    IncreaseDensity,
    GrainThresholdSubtractive,
    GrainWetSubtractive,
    WetRemoveDensity,
    WetDiffuseSubtractive,
    GrainDigitalWetSubtractive,
    DigitalWetRemoveDensity,
    DigitalWetDiffuseSubtractive,
    GrainMarkerSubtractive,
    GrainMarkerOpacity,
};
constexpr PaintMethod covering_methods[] = {
    Opacity,      GrainFlatOpacity,  GrainPenOpacity,           GrainThresholdOverwrite, GrainBandpassOpacity,
    CloneOpacity, GrainCloneOpacity, GrainCloneBandpassOpacity,
};
constexpr PaintMethod dry_methods[] = {
    GrainFlatOpacity,     GrainPenOpacity,          GrainPenSubtractive,       GrainThresholdOverwrite,
    GrainBandpassOpacity, GrainBandpassSubtractive, GrainThresholdSubtractive,
};
constexpr PaintMethod plain_methods[] = {
    FlatOverwrite,           Opacity,          Subtractive,  CloneOpacity,
    CloneFlatOverwrite,      Eraser,           MaskColorize, RemoveDensity,
    IncreaseDensity,         WetRemoveDensity, Frisket,      FlatFrisket,
    DigitalWetRemoveDensity,
};

template <size_t count>
bool is_one_of(PaintMethod method, const PaintMethod (&methods)[count])
{
    return std::find(std::begin(methods), std::end(methods), method) != std::end(methods);
}

bool lays_bitmap_dabs(const BrushVariant& variant)
{
    return is_classic_dab(variant.dab_type) ||
           (variant.dab_type == DabType::Rendered && variant.brush_source == BrushSource::PatternOpacity);
}

} // namespace

bool is_water_color_variant(const BrushVariant& variant)
{
    const bool wet_method = variant.pen_type >= GrainWetSubtractive && variant.pen_type <= WetDiffuseSubtractive;
    return is_water_color_dab(variant.dab_type) || (variant.dab_type < DabType::Eraser && wet_method);
}

bool is_digital_wet_method(const BrushVariant& variant)
{
    return variant.pen_type >= GrainDigitalWetSubtractive && variant.pen_type <= GrainMarkerOpacity;
}

PaintBuildup classify_method(const BrushVariant& variant)
{
    if (variant.stroke_type == StrokeType::DuridAzar || !lays_bitmap_dabs(variant))
        return PaintBuildup::Covers;
    if (is_one_of(variant.pen_type, buildup_methods))
        return PaintBuildup::BuildsUp;
    return is_one_of(variant.pen_type, covering_methods) ? PaintBuildup::Covers : PaintBuildup::Neither;
}

bool variant_dab_method_test(const BrushVariant& variant)
{
    if (variant.dab_type == DabType::DigitalOilTool)
        return true;
    return lays_bitmap_dabs(variant) && !is_one_of(variant.pen_type, plain_methods);
}

bool paints_with_dry_stick(const BrushVariant& variant)
{
    const bool is_stamp = variant.dab_type == DabType::Captured;
    if (!is_classic_dab(variant.dab_type) || is_stamp || variant.stroke_type != StrokeType::Single)
        return false;
    return variant.dab_type == DabType::Eraser || (variant.resat > 0 && is_one_of(variant.pen_type, dry_methods));
}
