#pragma once

#include "content/brushes/recipe.h"

#include <algorithm>
#include <cmath>
#include <random>

// Brushes for what is there already, and those that paint with more than a colour.

using enum PaintMethod;

inline const ShippedBrush blenders[] = {
    {"Soft Blender", 16,
     [](BrushVariant& b) {
         b.profile = DabProfile::Cubic;
         b.opacity = 0.15f;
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
         b.feature_size = 1.1f;
         b.opacity = 0.8f;
         b.resat = 0;
         b.bleed = 0.6f;
     }},
    {"Liquid Smear", 14,
     [](BrushVariant& b) {
         b.pen_type = Drop;
         b.profile = DabProfile::Cubic;
         b.opacity = 0.6f;
         b.opacity_animator = by_pressure;
         b.advance = 0.1f;
         b.resat = 0;
     }},
    {"Torn Smear", 14,
     [](BrushVariant& b) {
         b.pen_type = GrainDrop;
         b.profile = DabProfile::Cubic;
         b.opacity = 0.7f;
         b.advance = 0.1f;
         b.resat = 0;
         catch_grain(b, 0.6f);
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
         b.feature_size = 1.1f;
         b.clone_sample = true;
         b.opacity = 0.8f;
         b.resat = 0.5f;
         b.bleed = 0.4f;
         swell(b, 0.5f);
     }},
};

// A sponge from the sea: rounded pores of many sizes in a ragged disc.
inline CapturedDab sponge_dab()
{
    constexpr int side = 72, pores = 70;
    std::mt19937 random(11);
    const auto between = [&](double least, double most) {
        return least + (most - least) * double(random() % 1000) / 999;
    };
    CapturedDab dab = {std::vector<uint8_t>(side * side), side, side};
    const auto stamp = [&](double x, double y, double radius, double value) {
        for (int v = 0; v < side; ++v) {
            for (int h = 0; h < side; ++h) {
                const double inside = std::clamp(radius + 0.5 - std::hypot(h - x, v - y), 0.0, 1.0);
                uint8_t& pixel = dab.pixels[size_t(v * side + h)];
                pixel = uint8_t(pixel + (value - pixel) * inside);
            }
        }
    };
    for (int i = 0; i < pores; ++i) {
        const double angle = between(0, 2 * std::numbers::pi);
        const double distance = side * 0.4 * std::sqrt(between(0, 1));
        const double x = side / 2.0 + distance * std::cos(angle), y = side / 2.0 + distance * std::sin(angle);
        stamp(x, y, between(2, 5), 255);
        stamp(x + between(-5, 5), y + between(-5, 5), between(1, 3), 0);
    }
    return dab;
}

inline const ShippedBrush effects[] = {
    {"Sea Sponge", 24,
     [](BrushVariant& b) {
         b.dab_type = DabType::Captured;
         b.opacity = 0.5f;
         b.opacity_animator = by_pressure;
         b.advance = 0.8f;
         b.v_jitter = 0.08f;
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
    {"Leaves", 9,
     [](BrushVariant& b) {
         b.profile = DabProfile::Trapezoid;
         b.advance = 0.9f;
         b.jitter = 2;
         b.h_jitter = 0.05f;
         b.v_jitter = 0.2f;
         flatten(b, 0.3f, 0);
         b.delta_angle = float(std::numbers::pi);
         b.angle_animator = ExpressionSource::Random;
     }},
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
