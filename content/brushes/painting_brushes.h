#pragma once

#include "content/brushes/recipe.h"

// Brushes that carry paint: thick, thin or as a spray.

using enum PaintMethod;

inline const ShippedBrush oils[] = {
    {"Camel Hair Oil", 16,
     [](BrushVariant& b) {
         b.dab_type = DabType::CamelHair;
         grow_hairs(b);
         b.min_feature_map = 1.5f; // hairs that show, also where the brush comes down and lifts
         b.resat = 0.75f;
         b.bleed = 0.3f;
         b.v_jitter = 0.12f;
         swell(b, 0.4f);
     }},
    {"Bristle Round", 13,
     [](BrushVariant& b) {
         bristles(b, 0.62f, 2.8f);
         thicken_hairs(b);
         b.pen_type = GrainPenOpacity;
         b.opacity = 0.28f; // more, and thin paint would hide the weave
         b.opacity_animator = by_pressure;
         b.advance = 0.04f;
         b.resat = 0.45f;
         b.bleed = 0.35f;
         catch_grain(b, 0.83f);
         swell(b, 0.6f);
     }},
    {"Dry Brush", 18,
     [](BrushVariant& b) {
         bristles(b, 0.4f, 4.2f);
         thicken_hairs(b);
         b.pen_type = GrainPenOpacity;
         b.opacity = 0.3f;
         b.opacity_animator = by_pressure;
         b.advance = 0.04f;
         b.tapering_resat = true;
         b.resat_taper_dist = 260;
         catch_grain(b, 0.9f);
         flatten(b, 0.45f, 80);
     }},
    {"Blending Oil", 16,
     [](BrushVariant& b) {
         b.dab_type = DabType::BlendCamelHair;
         step_by_way(b);
         grow_hairs(b);
         b.min_feature_map = 1.7f;
         b.oil_load = 1;       // less, and it takes up the white of the paper
         b.oil_blend = 0.015f; // more, and it pales in curves and ends with a dark spot
         b.v_jitter = 0.08f;
         swell(b, 0.6f);
     }},
    {"Flat Oil", 18,
     [](BrushVariant& b) {
         b.dab_type = DabType::BlendFlat;
         step_by_way(b);
         grow_hairs(b);
         b.min_feature_map = 1.5f;
         lie_across(b);
         b.oil_load = 1;
         b.oil_blend = 0.025f; // more, and it ends as white as the paper
         b.oil_clumpiness = 1; // less, and it is a band with ruled ends
         b.v_jitter = 0.1f;
     }},
    {"Wet Oil", 18,
     [](BrushVariant& b) {
         b.dab_type = DabType::DigitalOilTool;
         step_by_way(b);
         b.feature_size = 1.8f;
         b.oil_load = 1;
         b.oil_viscosity = 0.25f;
         b.oil_blend = 0.05f;
         b.v_jitter = 0.05f;
         b.oil_bristling = 0.8f;
         b.oil_profile = DabProfile::SoftRound;
         swell(b, 0.5f);
     }},
    {"Palette Knife", 16,
     [](BrushVariant& b) {
         b.dab_type = DabType::BlendFlat; // its blade turns about its middle, so it does not lie over itself in curves
         step_by_way(b);
         grow_hairs(b);
         b.min_feature_map = 1.5f; // fewer, and it would be a brush
         b.max_feature_map = 10;
         lie_across(b);
         b.min_radius_fraction = 0.06f;
         b.oil_load = 0.6f; // so little that the ground shows where it scrapes
         b.oil_wetness = 0;
         b.oil_viscosity = 0.3f;
         b.oil_blend = 0.03f;
         b.oil_clumpiness = 1; // where it presses the paint aside
         b.oil_bristling = 0.4f;
         stand_out(b, 0.2f); // more, and a slow hand leaves creases
         b.smoothing = 1;
         b.plow = 0.3f;
     }},
    {"Thick Impasto", 13,
     [](BrushVariant& b) {
         bristles(b, 0.5f, 3.8f);
         thicken_hairs(b);
         b.advance = 0.015f;   // more, and the hairs of a large one lay rows of beads
         b.min_advance = 0.5f; // less, and a small one piles up beads
         stand_out(b, 0.85f);
         b.smoothing = 1; // less, and slanted ridges glitter
         b.depth_animator = by_pressure;
         b.plow = 0.1f;
         b.resat = 0.6f;
         b.bleed = 0.3f;
         swell(b, 0.6f);
     }},
};

inline const ShippedBrush acrylics[] = {
    {"Opaque Round", 12,
     [](BrushVariant& b) {
         b.dab_type = DabType::CamelHair;
         grow_hairs(b);
         b.opacity = 0.75f; // a light hand leaves thin paint
         b.opacity_animator = by_pressure;
         b.resat = 0.85f;
         b.bleed = 0.15f;
         dry_matte(b);
         swell(b, 0.2f);
     }},
    {"Opaque Flat", 16,
     [](BrushVariant& b) {
         b.dab_type = DabType::Flat;
         grow_hairs(b);
         b.min_feature_map = 1.3f;
         lie_across(b);
         b.resat = 0.85f;
         b.bleed = 0.15f;
         dry_matte(b);
         b.v_jitter = 0.03f; // less, and it is a band without hairs
     }},
    {"Scumble", 20,
     [](BrushVariant& b) {
         bristles(b, 0.5f, 2.4f);
         thicken_hairs(b);
         b.pen_type = GrainPenOpacity;
         b.opacity = 0.18f;
         b.opacity_animator = by_pressure;
         b.advance = 0.035f;
         catch_grain(b, 0.9f);
     }},
    // Clumps of hairs side by side: single ones, all alike, would be the tubes of a comb.
    {"Rake Brush", 3.4f,
     [](BrushVariant& b) {
         bristles(b, 0.45f, 2.6f); // finer, and the gaps between them would be rows of dots
         thicken_hairs(b);
         b.stroke_type = StrokeType::Rake;
         b.behavior_flags |= BehaviorFlags::FullEdge; // outer hairs touch lightly first: widths grow without steps
         b.njitter = 13;
         b.bristle_scale = 2.6f;
         b.contact_angle = 2.6f; // the firmer the hand, the more hairs touch
         b.opacity = 0.6f;
         b.advance = 0.1f;
         b.v_jitter = 0.04f; // more, and it lays stripes
     }},
};

inline const ShippedBrush watercolours[] = {
    {"Camel Wash", 24,
     [](BrushVariant& b) {
         b.dab_type = DabType::WaterColorCamelHair;
         b.opacity = 0.11f;
         lie_flat(b);
         swell(b, 0.5f);
     }},
    {"Flat Wash", 28,
     [](BrushVariant& b) {
         b.dab_type = DabType::WaterColorFlat;
         b.opacity = 0.1f;
         lie_flat(b);
         lie_across(b);
     }},
    // Its water creeps along the grain, and carries pigment to the edge.
    {"Runny Wash", 22,
     [](BrushVariant& b) {
         b.dab_type = DabType::WaterColorCamelHair;
         b.opacity = 0.125f;
         lie_flat(b);
         b.dry_rate = 0.003f;
         b.capillary_factor = 0.001f;
         b.evaporation_threshold = 2;
         b.diffusion_amount = 0.25f;
         b.pickup = 0.05f;
         swell(b, 0.5f);
     }},
    // As the edge of a card leaves it: streaks that are nearly dry.
    {"Scraped Wash", 24,
     [](BrushVariant& b) {
         b.dab_type = DabType::WaterColorFlat;
         b.opacity = 0.3f;
         lie_flat(b);
         b.min_feature_map = 3;
         b.max_feature_map = 40;
         b.wetness = 13; // less, and gaps between hairs are rows of stitches
         b.jitter = 0.02f;
         lie_across(b);
     }},
    {"Splatter Water", 30,
     [](BrushVariant& b) {
         b.dab_type = DabType::WaterColorAirbrush;
         b.opacity = 0.8f;
         lie_flat(b);
         b.wetness = 15; // more, and its drops would not be round
         b.flow = 3;
         drop_all_sizes(b, 5);
         b.use_feature_map = true; // or wet washes would begin to run when drops fall on them
     }},
    {"Water Spray", 30,
     [](BrushVariant& b) {
         b.dab_type = DabType::WaterColorAirbrush;
         b.opacity = 0.5f;
         lie_flat(b);
         b.wetness = 15;
         b.flow = 20;
         drop_all_sizes(b, 2.2f);
         b.use_feature_map = true;
     }},
};

// Paint that dries after the stroke, on any layer.
inline const ShippedBrush digital_watercolours[] = {
    {"Round Wash", 16,
     [](BrushVariant& b) {
         b.pen_type = GrainDigitalWetSubtractive;
         b.profile = DabProfile::WaterColor;
         b.opacity = 0.3f; // less, and so faint a dab has no grain
         b.opacity_animator = by_pressure;
         b.advance = 0.07f; // more, and a large one shows steps where a quick hand lifts
         pool(b);
         dry_with_rim(b);
         catch_grain(b, 0.9f);
         swell(b, 0.5f);
         b.radius_log = 1.02f;
     }},
    {"Fine Wash", 6,
     [](BrushVariant& b) {
         b.pen_type = GrainDigitalWetSubtractive;
         b.profile = DabProfile::Rounded;
         b.opacity = 0.28f;
         b.opacity_animator = by_pressure;
         b.advance = 0.1f;
         pool(b);
         dry_with_rim(b);
         catch_grain(b, 0.9f);
         swell(b, 0.15f);
         b.radius_log = 1.02f;
     }},
    {"Wet in Wet", 20,
     [](BrushVariant& b) {
         b.pen_type = GrainDigitalWetSubtractive; // one that adds density would show each row
         b.profile = DabProfile::Cubic;
         b.opacity = 0.18f;
         b.opacity_animator = by_pressure;
         b.advance = 0.07f; // more, and a large one shows steps where a quick hand lifts
         b.post_diffuse = 12;
         pool(b);
         dry_with_rim(b);
         catch_grain(b, 1);
         swell(b, 0.5f);
     }},
    {"Glaze", 24,
     [](BrushVariant& b) {
         b.pen_type = GrainMarkerOpacity;
         b.profile = DabProfile::Trapezoid;
         b.opacity = 0.42f;
         b.grain = 0.55f; // less, and it would be cut from paper
         b.advance = 0.06f;
         swell(b, 0.5f);
         b.radius_log = 1.02f;
     }},
    {"Lift Out", 14,
     [](BrushVariant& b) {
         b.pen_type = DigitalWetRemoveDensity;
         b.profile = DabProfile::Cubic;
         b.opacity = 0.14f; // a stain stays
         b.opacity_animator = by_pressure;
         b.advance = 0.12f;
         dry_with_rim(b);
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
         b.opacity = 0.15f;
         b.opacity_animator = by_pressure;
         b.advance = 0.12f;
         swell(b, 0.4f);
         keep_spraying(b);
     }},
    {"Fine Spray", 30,
     [](BrushVariant& b) {
         b.dab_type = DabType::Airbrush;
         b.profile = DabProfile::Cubic;
         b.opacity = 0.75f;
         b.flow = 190;
         b.flow_animator = by_pressure;
         drop_all_sizes(b, 1.7f); // as mist from a can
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
         b.profile = DabProfile::Cubic;
         b.opacity = 0.55f;
         b.flow = 210;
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
         b.opacity = 0.05f;
         b.opacity_animator = by_pressure;
         keep_spraying(b);
     }},
};

inline const ShippedBrush liquid_inks[] = {
    {"Ink Brush", 16,
     [](BrushVariant& b) {
         b.dab_type = DabType::LiquidInkCamelHair;
         pour(b);
         b.min_feature_map = 1.7f; // a small brush leaves a whole line,
         b.max_feature_map = 32;   // a large one breaks up where the hand is quick
         b.bristle_fraction = 0.45f;
         b.bristle_random_volume = 0.95f;
         b.volume = 0.45f;
         run_dry_by_speed(b, 0.2f);
         swell(b, 0);
     }},
    {"Ink Flat", 18,
     [](BrushVariant& b) {
         b.dab_type = DabType::LiquidInkFlat;
         pour(b);
         lie_across(b);
     }},
    {"Ink Knife", 18,
     [](BrushVariant& b) {
         b.dab_type = DabType::LiquidInkFlat;
         pour(b);
         b.min_feature_map = 4.5f; // scrapes the ink apart
         b.max_feature_map = 30;
         b.feature_size = 3;
         b.bristle_fraction = 0.6f;
         b.smoothness = b.volume = 0.3f;
         b.jitter = 0.07f; // less, and gaps between hairs are rows of stitches
         lie_across(b);
         b.min_radius_fraction = 0.06f;
     }},
    {"Ink Drops", 24,
     [](BrushVariant& b) {
         b.dab_type = DabType::LiquidInkAirbrush;
         b.bristle_fraction = 1;
         b.smoothness = 0.15f;
         b.volume = 1.5f;
         b.random_volume = 0;
         b.flow = 2;
         drop_all_sizes(b, 6);
     }},
    {"Ink Spray", 28,
     [](BrushVariant& b) {
         b.dab_type = DabType::LiquidInkAirbrush;
         b.smoothness = 0.2f;
         b.volume = 1.5f;
         b.random_volume = 0;
         b.flow = 14;
         drop_all_sizes(b, 2.2f);
     }},
};
