#pragma once

#include "bristlon/host/brush_variant.h"

// What kind of brush a variant is.

inline bool is_liquid_ink_variant(const BrushVariant& variant)
{
    return is_liquid_ink_dab_type(variant.dab_type);
}

// Watercolour dabs, and classic dabs with a wet method: they paint on watercolour layers.
bool is_water_color_variant(const BrushVariant& variant);

// The digital-wet and marker methods: paint that dries after the stroke.
bool is_digital_wet_method(const BrushVariant& variant);

// Whether paint builds up towards black, or covers what lies below; neither for erasers and the like.
enum class PaintBuildup { Neither, Covers, BuildsUp };
PaintBuildup classify_method(const BrushVariant& variant);

// Whether a classic dab lays its paint by a method that depends on what lies below.
bool variant_dab_method_test(const BrushVariant& variant);

// A share of its own colour from 0 to 1 (`resat`). Below this, a brush only spreads what is there.
inline constexpr float least_own_colour = 0.05f;

// Pencils, chalks and the like, which catch the paper and build up along the way; and erasers.
bool paints_with_dry_stick(const BrushVariant& variant);

inline bool is_plugin_variant(const BrushVariant& variant)
{
    return int16_t(variant.pen_type) >= first_plugin_method || int16_t(variant.stroke_type) >= first_plugin_stroke;
}
