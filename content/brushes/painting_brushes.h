#pragma once

#include "content/brushes/recipe.h"

// Brushes that carry paint: thick, thin or as a spray.

using enum PaintMethod;

inline const ShippedBrush oils[] = {
    {"Bristle Round", 13,
     [](BrushVariant& b) {
         bristles(b, 0.45f, 4);
         b.opacity = 0.45f;
         b.opacity_animator = by_pressure;
         b.advance = 0.04f;
         b.resat = 0.45f;
         b.bleed = 0.35f;
         swell(b, 0.6f);
     }},
    {"Dry Brush", 18,
     [](BrushVariant& b) {
         bristles(b, 0.4f, 6);
         b.pen_type = GrainPenOpacity;
         b.opacity = 0.5f;
         b.opacity_animator = by_pressure;
         b.advance = 0.08f;
         b.tapering_resat = true;
         b.resat_taper_dist = 260;
         catch_grain(b, 0.9f);
         flatten(b, 0.45f, 80);
     }},
    {"Camel Hair Oil", 16,
     [](BrushVariant& b) {
         b.dab_type = DabType::CamelHair;
         grow_hairs(b);
         b.opacity = 0.8f;
         b.opacity_animator = by_pressure;
         b.resat = 0.5f;
         b.bleed = 0.4f;
         b.v_jitter = 0.06f;
         swell(b, 0.6f);
     }},
    {"Blending Oil", 16,
     [](BrushVariant& b) {
         b.dab_type = DabType::BlendCamelHair;
         grow_hairs(b);
         b.oil_load = 0.6f;
         b.v_jitter = 0.04f;
         swell(b, 0.6f);
     }},
    {"Flat Oil", 18,
     [](BrushVariant& b) {
         b.dab_type = DabType::BlendFlat;
         grow_hairs(b);
         lie_across(b);
         b.oil_load = 0.8f;
         b.v_jitter = 0.05f;
     }},
    {"Wet Oil", 18,
     [](BrushVariant& b) {
         b.dab_type = DabType::DigitalOilTool;
         b.feature_size = 1.8f;
         b.oil_load = 0.9f;
         b.oil_viscosity = 0.4f;
         b.oil_bristling = 0.8f;
         b.oil_profile = DabProfile::SoftRound;
         swell(b, 0.5f);
     }},
    {"Palette Knife", 16,
     [](BrushVariant& b) {
         b.dab_type = DabType::PaletteKnife;
         b.feature_size = 0.35f;
         b.angle_animator = ExpressionSource::Rotation;
         b.base_angle = float(std::numbers::pi / 4);
         b.resat = 0.7f;
         b.bleed = 0.15f;
         b.v_jitter = 0.05f;
     }},
    {"Thick Impasto", 13,
     [](BrushVariant& b) {
         bristles(b, 0.5f, 9);
         b.advance = 0.08f;
         b.z_drawing_mask = ImpastoDrawFlags::DrawColor | ImpastoDrawFlags::DrawDepth;
         b.depth = 2;
         b.depth_animator = by_pressure;
         b.smoothing = 0;
         b.plow = 0.2f;
         b.resat = 0.7f;
         b.bleed = 0.2f;
         swell(b, 0.6f);
     }},
};

inline const ShippedBrush acrylics[] = {
    {"Opaque Round", 12,
     [](BrushVariant& b) {
         b.profile = DabProfile::Trapezoid;
         b.opacity = 0.9f;
         b.advance = 0.08f;
         b.resat = 0.8f;
         b.bleed = 0.2f;
         swell(b, 0.4f);
     }},
    {"Opaque Flat", 16,
     [](BrushVariant& b) {
         b.dab_type = DabType::Flat;
         grow_hairs(b);
         lie_across(b);
         b.opacity = 0.9f;
         b.resat = 0.85f;
         b.bleed = 0.15f;
         b.v_jitter = 0.04f;
     }},
    {"Scumble", 20,
     [](BrushVariant& b) {
         bristles(b, 0.5f, 3);
         b.pen_type = GrainPenOpacity;
         b.opacity = 0.4f;
         b.opacity_animator = by_pressure;
         b.advance = 0.1f;
         catch_grain(b, 0.9f);
     }},
    {"Rake Brush", 3,
     [](BrushVariant& b) {
         b.stroke_type = StrokeType::Rake;
         b.njitter = 10;
         b.bristle_scale = 4;
         b.contact_angle = 1.57f;
         b.pressure_radius = true;
         b.opacity = 0.8f;
         b.opacity_animator = by_pressure;
         b.advance = 0.12f;
         b.v_jitter = 0.05f;
     }},
};

inline const ShippedBrush watercolours[] = {
    {"Camel Wash", 24,
     [](BrushVariant& b) {
         b.dab_type = DabType::WaterColorCamelHair;
         b.opacity = 0.15f;
         b.opacity_animator = by_pressure;
         lie_flat(b);
         swell(b, 0.5f);
     }},
    {"Flat Wash", 28,
     [](BrushVariant& b) {
         b.dab_type = DabType::WaterColorFlat;
         b.opacity = 0.15f;
         b.opacity_animator = by_pressure;
         lie_flat(b);
         lie_across(b);
     }},
    // Its colour gathers at the edges while it dries.
    {"Runny Wash", 22,
     [](BrushVariant& b) {
         b.dab_type = DabType::WaterColorCamelHair;
         b.opacity = 0.25f;
         b.opacity_animator = by_pressure;
         lie_flat(b);
         b.capillary_factor = 0.01f;
         swell(b, 0.5f);
     }},
    {"Scraped Wash", 24,
     [](BrushVariant& b) {
         b.dab_type = DabType::WaterColorPaletteKnife;
         b.feature_size = 1.4f;
         b.angle_animator = ExpressionSource::Angle;
         b.opacity = 0.3f;
         flow_softly(b);
     }},
    {"Splatter Water", 30,
     [](BrushVariant& b) {
         b.dab_type = DabType::WaterColorBristleSpray;
         b.feature_size = 5;
         b.opacity = 0.3f;
         b.flow = 60;
     }},
    {"Water Spray", 30,
     [](BrushVariant& b) {
         b.dab_type = DabType::WaterColorAirbrush;
         b.feature_size = 2.4f;
         b.opacity = 0.3f;
         b.flow = 20;
         b.dry_rate = 0.2f;
     }},
};

// Paint that dries after the stroke, on any layer.
inline const ShippedBrush digital_watercolours[] = {
    {"Round Wash", 16,
     [](BrushVariant& b) {
         b.pen_type = GrainDigitalWetSubtractive;
         b.profile = DabProfile::WaterColor;
         b.opacity = 0.08f;
         b.opacity_animator = by_pressure;
         b.advance = 0.1f;
         b.wet_fringe = 0.8f;
         catch_grain(b, 0.3f);
         swell(b, 0.35f);
     }},
    {"Fine Wash", 6,
     [](BrushVariant& b) {
         b.pen_type = GrainDigitalWetSubtractive;
         b.profile = DabProfile::Rounded;
         b.opacity = 0.1f;
         b.opacity_animator = by_pressure;
         b.advance = 0.1f;
         b.wet_fringe = 0.7f;
         catch_grain(b, 0.3f);
         swell(b, 0.15f);
     }},
    {"Wet in Wet", 20,
     [](BrushVariant& b) {
         b.pen_type = DigitalWetDiffuseSubtractive;
         b.profile = DabProfile::Cubic;
         b.opacity = 0.08f;
         b.opacity_animator = by_pressure;
         b.advance = 0.2f;
         b.post_diffuse = 10;
         catch_grain(b, 0.25f);
         swell(b, 0.5f);
     }},
    {"Glaze", 24,
     [](BrushVariant& b) {
         b.pen_type = Subtractive;
         b.profile = DabProfile::Rounded;
         b.opacity = 0.03f;
         b.opacity_animator = by_pressure;
         b.advance = 0.25f;
         swell(b, 0.5f);
     }},
    {"Lift Out", 14,
     [](BrushVariant& b) {
         b.pen_type = DigitalWetRemoveDensity;
         b.profile = DabProfile::Cubic;
         b.opacity = 0.3f;
         b.opacity_animator = by_pressure;
         b.advance = 0.12f;
     }},
};

inline const ShippedBrush airbrushes[] = {
    {"Soft Airbrush", 28,
     [](BrushVariant& b) {
         b.profile = DabProfile::Cubic;
         b.opacity = 0.09f;
         b.opacity_animator = by_pressure;
         b.advance = 0.1f;
         keep_spraying(b);
     }},
    {"Detail Airbrush", 7,
     [](BrushVariant& b) {
         b.profile = DabProfile::Cubic;
         b.opacity = 0.16f;
         b.opacity_animator = by_pressure;
         b.advance = 0.12f;
         swell(b, 0.4f);
         keep_spraying(b);
     }},
    {"Fine Spray", 30,
     [](BrushVariant& b) {
         b.dab_type = DabType::Airbrush;
         b.feature_size = 1.6f;
         b.opacity = 0.5f;
         b.flow = 60;
         b.flow_animator = by_pressure;
         keep_spraying(b);
     }},
    {"Bristle Spray", 30,
     [](BrushVariant& b) {
         b.dab_type = DabType::BristleSpray;
         b.feature_size = 4;
         b.opacity = 0.4f;
         b.opacity_animator = by_pressure;
         b.jitter = 0.15f; // what falls where the hand rests would have no length
         keep_spraying(b);
     }},
    {"Pixel Spray", 24,
     [](BrushVariant& b) {
         b.dab_type = DabType::PixelAirbrush;
         b.opacity = 0.5f;
         b.flow = 60;
         b.flow_animator = by_pressure;
         keep_spraying(b);
     }},
    {"Fur Spray", 24,
     [](BrushVariant& b) {
         b.dab_type = DabType::LineAirbrush;
         b.feature_size = 1.4f;
         b.opacity = 0.5f;
         b.flow = 12;
         keep_spraying(b);
     }},
    {"Tilting Airbrush", 28,
     [](BrushVariant& b) {
         b.dab_type = DabType::Projection;
         b.profile = DabProfile::Cubic;
         b.opacity = 0.12f;
         b.opacity_animator = by_pressure;
         keep_spraying(b);
     }},
};

inline const ShippedBrush liquid_inks[] = {
    {"Ink Brush", 16,
     [](BrushVariant& b) {
         b.dab_type = DabType::LiquidInkCamelHair;
         pour(b);
         swell(b, 0.4f);
     }},
    {"Ink Flat", 18,
     [](BrushVariant& b) {
         b.dab_type = DabType::LiquidInkFlat;
         pour(b);
         lie_across(b);
     }},
    {"Ink Knife", 18,
     [](BrushVariant& b) {
         b.dab_type = DabType::LiquidInkPaletteKnife;
         pour(b);
         b.feature_size = 3;
         b.bristle_fraction = 1;
         b.angle_animator = ExpressionSource::Angle;
     }},
    {"Ink Drops", 24,
     [](BrushVariant& b) {
         b.dab_type = DabType::LiquidInkAirbrush;
         pour(b);
         b.feature_size = 5;
         b.flow = 4;
     }},
    {"Ink Spray", 28,
     [](BrushVariant& b) {
         b.dab_type = DabType::LiquidInkAirbrush;
         pour(b);
         b.feature_size = 3;
         b.smoothness = 0.2f;
         b.volume = 0.5f;
         b.flow = 12;
     }},
};
