#pragma once

#include "content/brushes/drawing_brushes.h"
#include "content/brushes/painting_brushes.h"

#include <algorithm>
#include <cmath>
#include <random>
#include <vector>

// Brushes for what is there already, and those that paint with more than a colour.

using enum PaintMethod;

inline const ShippedBrush blenders[] = {
    {"Soft Blender", 16,
     [](BrushVariant& b) {
         b.profile = DabProfile::Cubic;
         b.opacity = 0.3f;
         b.opacity_animator = by_pressure;
         b.advance = 0.08f;
         b.resat = 0;
         b.bleed = 0.6f;
     }},
    {"Grainy Stump", 11,
     [](BrushVariant& b) {
         b.pen_type = GrainPenOpacity;
         b.opacity = 0.3f;
         b.advance = 0.1f;
         b.resat = 0;
         b.bleed = 0.6f;
         catch_grain(b, 0.6f);
     }},
    {"Bristle Smear", 15,
     [](BrushVariant& b) {
         b.dab_type = DabType::CamelHair;
         step_by_way(b);
         grow_hairs(b);
         b.opacity = 0.8f;
         b.resat = 0;
         b.bleed = 0.5f;
     }},
    {"Liquid Smear", 14,
     [](BrushVariant& b) {
         b.pen_type = Drop;
         b.profile = DabProfile::Cubic;
         b.opacity = 0; // nothing but what is there
         b.advance = 0.1f;
         b.grain = 0.1f; // paint keeps up with the hand; with more it would run ahead of it
         b.resat = 0;
     }},
    {"Torn Smear", 14,
     [](BrushVariant& b) {
         b.pen_type = GrainDrop;
         b.profile = DabProfile::Cubic;
         b.opacity = 0;
         b.advance = 0.1f;
         b.resat = 0;
         catch_grain(b, 0.2f);
     }},
};

inline const ShippedBrush erasers[] = {
    {"Hard Eraser", 10,
     [](BrushVariant& b) {
         b.dab_type = DabType::Eraser;
         b.pen_type = PaintMethod::Eraser;
         b.profile = DabProfile::Trapezoid;
         b.advance = 0.1f;
     }},
    {"Soft Eraser", 18,
     [](BrushVariant& b) {
         b.dab_type = DabType::Eraser;
         b.pen_type = PaintMethod::Eraser;
         b.profile = DabProfile::Cubic;
         b.opacity = 0.5f;
         b.opacity_animator = by_pressure;
         b.advance = 0.1f;
     }},
    {"Kneaded Eraser", 18,
     [](BrushVariant& b) {
         b.dab_type = DabType::Eraser;
         b.pen_type = PaintMethod::Eraser;
         b.profile = DabProfile::Cubic;
         b.opacity = 0.2f;
         b.opacity_animator = by_pressure;
         b.advance = 0.12f;
     }},
    {"Bleach", 14,
     [](BrushVariant& b) {
         b.pen_type = RemoveDensity;
         b.profile = DabProfile::Cubic;
         b.opacity = 0.1f;
         b.opacity_animator = by_pressure;
         b.advance = 0.12f;
     }},
    {"Darkener", 14,
     [](BrushVariant& b) {
         b.pen_type = IncreaseDensity;
         b.profile = DabProfile::Cubic;
         b.opacity = 0.1f;
         b.opacity_animator = by_pressure;
         b.advance = 0.12f;
     }},
};

inline const ShippedBrush cloners[] = {
    {"Soft Cloner", 20,
     [](BrushVariant& b) {
         b.pen_type = CloneOpacity;
         b.profile = DabProfile::Cubic;
         b.opacity = 0.4f;
         b.opacity_animator = by_pressure;
         b.advance = 0.12f;
     }},
    {"Chalk Cloner", 12,
     [](BrushVariant& b) {
         b.pen_type = GrainCloneOpacity;
         b.profile = DabProfile::Trapezoid;
         b.opacity = 0.4f;
         b.opacity_animator = by_pressure;
         b.advance = 0.15f;
         catch_grain(b, 1);
     }},
    {"Bristle Cloner", 14,
     [](BrushVariant& b) {
         b.dab_type = DabType::CamelHair;
         grow_hairs(b);
         b.min_feature_map = 1.5f;
         b.clone_sample = true;
         b.opacity = 0.8f;
         b.v_jitter = 0.18f;
         b.resat = 0.7f; // less, and each hair drags its first color through what follows
         swell(b, 0.5f);
     }},
};

// For pictures that the program paints from others, coarse to fine: brushes of other categories, with the colours of
// what they clone.
inline ShippedBrush with_cloned_colours(const char* name, const ShippedBrush& brush)
{
    ShippedBrush clones = brush;
    clones.name = name;
    clones.tune = [tune = brush.tune](BrushVariant& b) {
        tune(b);
        b.clone_sample = true;
    };
    return clones;
}
inline const ShippedBrush smart_stroke_brushes[] = {
    with_cloned_colours("Smart Oil", brush_named("Camel Hair Oil", oils)),
    with_cloned_colours("Smart Acrylic", brush_named("Opaque Flat", acrylics)),
    with_cloned_colours("Smart Pastel", brush_named("Soft Pastel", chalks)),
    with_cloned_colours("Smart Pencil", brush_named("Sketching Pencil", pencils)),
};

// Random heights from -1 to 1 that repeat across the picture, in bumps of so many pixels.
inline std::vector<double> soft_noise(int side, int bumps, std::mt19937& random)
{
    std::vector<double> heights(size_t(side * side));
    for (double& height : heights)
        height = double(random() % 2001) / 1000 - 1;
    for (const int step : {1, side, 1, side}) { // means of neighbours across and down
        std::vector<double> means(heights.size());
        for (int i = 0; i < side * side; ++i)
            for (int j = 0; j < bumps; ++j)
                means[size_t(i)] +=
                    heights[size_t(step == 1 ? i / side * side + (i + j) % side : (i + j * side) % (side * side))];
        heights = means;
    }
    const double most = *std::ranges::max_element(heights);
    for (double& height : heights)
        height /= most;
    return heights;
}

// A sponge from the sea: lobes and pores of several sizes in a ragged disc.
inline CapturedDab sponge_dab()
{
    constexpr int side = 96;
    std::mt19937 random(11);
    const std::vector<double> pores = soft_noise(side, 3, random), lobes = soft_noise(side, 9, random);
    CapturedDab dab = {std::vector<uint8_t>(side * side), side, side};
    for (int i = 0; i < side * side; ++i) {
        const double from_middle = std::hypot(i % side - side / 2.0, i / side - side / 2.0) / (side / 2.0);
        const double touches = pores[size_t(i)] + 0.8 * lobes[size_t(i)] + 0.25 - 1.6 * std::pow(from_middle, 4);
        dab.pixels[size_t(i)] = uint8_t(255 * std::clamp(from_middle < 0.96 ? 4 * touches : 0, 0.0, 1.0));
    }
    return dab;
}

// A leaf with its stalk to the left; the light shines through along the midrib and the veins.
inline CapturedDab leaf_dab()
{
    constexpr int side = 64;
    CapturedDab dab = {std::vector<uint8_t>(side * side), side, side};
    for (int i = 0; i < side * side; ++i) {
        const double along = (i % side + 0.5) / side * 2 - 1, across = std::abs((i / side + 0.5) / side * 2 - 1);
        const double part = (along + 0.7) / 1.65; // of the blade
        const double half_width =
            part > 0 && part < 1 ? 0.4 * std::pow(std::sin(std::numbers::pi * std::pow(part, 0.75)), 1.2) : 0;
        const double inside = std::clamp((half_width - across) * side / 2, 0.0, 1.0);
        const double vein = std::fmod(part * 6 - across * 5 + 10, 1.0);
        const double thin = across < 0.03 ? 0.45 : vein < 0.16 ? 0.75 : 1;
        const double stalk = along < -0.6 && along > -0.95 ? std::clamp((0.05 - across) * side / 2, 0.0, 1.0) : 0;
        dab.pixels[size_t(i)] = uint8_t(255 * std::max(inside * thin, stalk));
    }
    return dab;
}

inline const ShippedBrush effects[] = {
    {"Sea Sponge", 24,
     [](BrushVariant& b) {
         b.dab_type = DabType::Captured;
         b.opacity = 0.7f;
         b.advance = 0.9f;
         b.v_jitter = 0.06f;
         b.delta_angle = float(std::numbers::pi);
         b.min_angle = float(std::numbers::pi / 6);
         b.angle_animator = ExpressionSource::Random;
     },
     sponge_dab},
    {"Gradient Ribbon", 16,
     [](BrushVariant& b) {
         b.dab_type = DabType::Rendered;
         b.brush_source = BrushSource::Gradient;
         b.profile = DabProfile::Trapezoid;
         swell(b, 0.1f);
     }},
    {"Confetti", 5,
     [](BrushVariant& b) {
         b.profile = DabProfile::Trapezoid;
         b.advance = 1.2f;
         b.jitter = 4;
         b.h_jitter = 0.5f;
         b.v_jitter = 0.2f;
         b.radius_animator = ExpressionSource::Random;
         b.min_radius_fraction = 0.3f;
     }},
    {"Leaves", 12,
     [](BrushVariant& b) {
         b.dab_type = DabType::Captured;
         b.advance = 0.8f;
         b.jitter = 1.5f;
         b.h_jitter = 0.05f;
         b.v_jitter = 0.15f;
         b.radius_animator = ExpressionSource::Random;
         b.min_radius_fraction = 0.5f;
         b.delta_angle = float(2 * std::numbers::pi);
         b.min_angle = float(std::numbers::pi / 12);
         b.angle_animator = ExpressionSource::Random;
     },
     leaf_dab},
};

// Whatever the nozzle holds, from a few pictures to a thicket.
inline const ShippedBrush hoses[] = {
    {"Scatter", 26,
     [](BrushVariant& b) {
         spray_pictures(b);
         b.advance = 0.9f;
         b.jitter = 1.2f;
         b.min_radius_fraction = 0.5f;
         b.radius_animator = ExpressionSource::Random;
     }},
    {"Garland", 26,
     [](BrushVariant& b) {
         spray_pictures(b);
         b.advance = 1;
         b.rank1_animator = ExpressionSource::Sequential;
     }},
    {"Pressure Trail", 26,
     [](BrushVariant& b) {
         spray_pictures(b);
         b.advance = 0.75f;
         swell(b, 0.2f);
     }},
};
