#pragma once

#include "bristlon/host/brush_variant.h"

// What kind of brush a variant is. Beside `is_classic_dab` and its like, these are the families of dynamic brushes:
// each has members for dry media, liquid ink and watercolour, some also for blending.

constexpr bool is_flat_dab(DabType type)
{
    return type == DabType::Flat || type == DabType::LiquidInkFlat || type == DabType::WaterColorFlat ||
           type == DabType::BlendFlat;
}
constexpr bool is_knife_dab(DabType type)
{
    return type == DabType::PaletteKnife || type == DabType::LiquidInkPaletteKnife ||
           type == DabType::WaterColorPaletteKnife;
}
constexpr bool is_bristle_spray_dab(DabType type)
{
    return type == DabType::BristleSpray || type == DabType::LiquidInkBristleSpray ||
           type == DabType::WaterColorBristleSpray;
}
constexpr bool has_loose_hairs(DabType type)
{
    return is_flat_dab(type) || is_knife_dab(type) || is_bristle_spray_dab(type) || type == DabType::CamelHair ||
           type == DabType::LiquidInkCamelHair || type == DabType::WaterColorCamelHair ||
           type == DabType::BlendCamelHair;
}

// The size of the brush tells how close its hairs stand, and not `feature_size`.
inline bool hairs_follow_size(const BrushVariant& brush)
{
    const DabType type = brush.dab_type;
    return brush.use_feature_map && has_loose_hairs(type) && !is_bristle_spray_dab(type) && !is_knife_dab(type) &&
           !is_liquid_ink_dab_type(type);
}

// How the brush paints. Dabs that paint by themselves know single strokes only, whatever stroke a file joins them with.
inline StrokeType painted_stroke(const BrushVariant& brush)
{
    return is_classic_dab(brush.dab_type) ? brush.stroke_type : StrokeType::Single;
}

// Round dabs have no hairs that could grow with the brush (`use_feature_map`): there the same value tells washes that
// mix with what is still wet.
inline bool has_mixing_washes(const BrushVariant& brush)
{
    return brush.use_feature_map && brush.dab_type == DabType::Circular &&
           brush.pen_type == PaintMethod::GrainDigitalWetSubtractive;
}
