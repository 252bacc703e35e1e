#pragma once

#include "content/brushes/recipe.h"

// Brushes for lines: dry sticks that catch the paper, and ink.

using enum PaintMethod;

inline const ShippedBrush pencils[] = {
    // The first brush of a new painter.
    {"Sketching Pencil", 2,
     [](BrushVariant& b) {
         b.pen_type = GrainPenOpacity;
         b.profile = DabProfile::Pencil;
         b.opacity = 0.3f;
         b.opacity_animator = by_pressure;
         draw_finely(b, 0.2f);
         catch_grain(b, 0.78f);
         swell(b, 0.6f);
     }},
    {"2B Pencil", 2.2f,
     [](BrushVariant& b) {
         b.pen_type = GrainPenOpacity;
         b.profile = DabProfile::Pencil;
         b.opacity = 0.45f;
         b.opacity_animator = by_pressure;
         draw_finely(b, 0.2f);
         catch_grain(b, 0.8f);
         swell(b, 0.6f);
     }},
    {"Hard Pencil", 1.1f,
     [](BrushVariant& b) {
         b.pen_type = GrainPenOpacity;
         b.profile = DabProfile::Pencil;
         b.opacity = 0.27f;
         b.opacity_animator = by_pressure;
         draw_finely(b, 0.35f);
         catch_grain(b, 0.8f);
     }},
    {"Soft Graphite", 6,
     [](BrushVariant& b) {
         crumble(b, 0.9f, 1.6f);
         b.pen_type = GrainPenOpacity;
         b.opacity = 0.07f; // more, and one stroke is as dark as many
         b.opacity_animator = by_pressure;
         draw_finely(b, 0.05f);
         catch_grain(b, 0.94f);
         swell(b, 0.5f);
     }},
    {"Colored Pencil", 2.4f,
     [](BrushVariant& b) {
         b.pen_type = GrainPenOpacity; // a subtractive one would leave no white on dark paper
         b.profile = DabProfile::Pencil;
         b.opacity = 0.36f;
         b.opacity_animator = by_pressure;
         draw_finely(b, 0.2f);
         catch_grain(b, 0.8f);
         swell(b, 0.7f);
     }},
};

inline const ShippedBrush pens[] = {
    {"Ink Pen", 3,
     [](BrushVariant& b) {
         b.profile = DabProfile::Trapezoid;
         b.advance = 0.08f;
         swell(b, 0.15f);
     }},
    {"Fineliner", 1.4f,
     [](BrushVariant& b) {
         b.profile = DabProfile::Trapezoid;
         b.advance = 0.1f;
     }},
    {"Ballpoint", 1.1f,
     [](BrushVariant& b) {
         b.pen_type = GrainPenOpacity;
         b.profile = DabProfile::Trapezoid;
         b.opacity = 0.5f; // more, and lines would be no darker where they cross
         b.opacity_animator = by_pressure;
         draw_finely(b, 0.3f);
         catch_grain(b, 0.5f);
     }},
    {"Dry Ink", 9,
     [](BrushVariant& b) {
         bristles(b, 0.4f, 5);
         thicken_hairs(b);
         b.pen_type = GrainBandpassOpacity;
         b.profile = DabProfile::Cubic;
         b.opacity = 0.9f;
         b.advance = 0.05f;
         touch_grain(b, 0.06f, 0.17f);
         swell(b, 0.4f);
     }},
    {"Broad Nib", 7,
     [](BrushVariant& b) {
         b.profile = DabProfile::Trapezoid;
         b.advance = 0.04f;
         flatten(b, 0.16f, 42);
     }},
    {"Brush Pen", 9,
     [](BrushVariant& b) {
         b.profile = DabProfile::Trapezoid;
         b.advance = 0.05f;
         flatten(b, 0.45f, 50); // a mouse knows no pressure: its lines are thick and thin by their direction
         swell(b, 0.06f);
     }},
    {"Pixel Pen", 0.5f,
     [](BrushVariant& b) {
         b.dab_type = DabType::SinglePixel;
         b.pen_type = FlatOverwrite;
         b.advance = 0.5f;
         b.min_advance = 1;
     }},
};

inline const ShippedBrush chalks[] = {
    {"Blackboard Chalk", 9,
     [](BrushVariant& b) {
         crumble(b, 0.7f, 2.5f);
         b.pen_type = GrainBandpassOpacity;
         b.opacity = 0.15f;
         b.advance = 0.04f;
         touch_grain(b, 0.07f, 0.13f);
     }},
    {"Soft Pastel", 13,
     [](BrushVariant& b) {
         crumble(b, 0.75f, 2.5f);
         b.max_feature_map = 3; // or a large one would be a haze
         b.pen_type = GrainPenOpacity;
         b.opacity = 0.16f; // more, and a firm hand fills the tooth of the paper
         b.opacity_animator = by_pressure;
         b.advance = 0.06f;
         catch_grain(b, 1);
     }},
    {"Oil Pastel", 10,
     [](BrushVariant& b) {
         crumble(b, 0.8f, 3);
         b.pen_type = GrainPenOpacity;
         b.opacity = 0.35f; // more, and hardly any grain is left
         b.opacity_animator = by_pressure;
         b.advance = 0.06f;
         b.resat = 0.55f;
         b.bleed = 0.45f;
         catch_grain(b, 0.95f);
     }},
    {"Willow Charcoal", 10,
     [](BrushVariant& b) {
         crumble(b, 0.75f, 2);
         b.pen_type = GrainPenOpacity; // its dust greys what the stick does not reach
         b.opacity = 0.1f;
         b.opacity_animator = by_pressure;
         b.advance = 0.04f;
         b.resat = 0.6f; // dust of another colour mixes with it
         b.bleed = 0.2f;
         catch_grain(b, 0.97f);
     }},
    {"Wax Crayon", 8,
     [](BrushVariant& b) {
         crumble(b, 0.7f, 2);
         b.pen_type = GrainBandpassOpacity;
         b.opacity = 0.16f; // more, and wax would hide the colour below it
         b.opacity_animator = by_pressure;
         b.advance = 0.045f;
         b.resat = 0.7f;
         b.bleed = 0.25f;
         touch_grain(b, 0.1f, 0.15f);
     }},
};

inline const ShippedBrush markers[] = {
    {"Felt Tip", 4,
     [](BrushVariant& b) {
         b.pen_type = GrainMarkerOpacity;
         b.profile = DabProfile::Trapezoid;
         b.opacity = 0.84f; // more, and what it crosses turns black; less, and black is grey
         soak_in(b, 0.35f);
         b.advance = 0.08f;
     }},
    {"Chisel Marker", 11,
     [](BrushVariant& b) {
         b.pen_type = GrainMarkerOpacity;
         b.profile = DabProfile::Trapezoid;
         b.opacity = 0.67f;
         soak_in(b, 0.4f);
         b.advance = 0.06f;
         flatten(b, 0.35f, 50);
     }},
    {"Highlighter", 12,
     [](BrushVariant& b) {
         b.pen_type = GrainMarkerOpacity;
         b.profile = DabProfile::Trapezoid;
         b.opacity = 0.45f;
         soak_in(b, 0.25f);
         b.advance = 0.08f;
         flatten(b, 0.3f, 90);
     }},
    {"Alcohol Marker", 9,
     [](BrushVariant& b) {
         b.pen_type = GrainMarkerOpacity;
         b.profile = DabProfile::Trapezoid;
         b.opacity = 0.55f;
         soak_in(b, 0.35f);
         b.advance = 0.06f;
         swell(b, 0.7f);
     }},
    {"Paint Marker", 7,
     [](BrushVariant& b) {
         b.profile = DabProfile::Trapezoid;
         b.advance = 0.06f;
         swell(b, 0.7f);
     }},
};
