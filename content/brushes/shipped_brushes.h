#pragma once

#include "content/brushes/drawing_brushes.h"
#include "content/brushes/finishing_brushes.h"
#include "content/brushes/painting_brushes.h"
#include "content/brushes/sketch_pad_brushes.h"

#include <span>

struct ShippedCategory {
    const char* name;
    std::span<const ShippedBrush>
        brushes; // the first one gives the category its picture, and is chosen with it at first
};

inline const ShippedCategory shipped_categories[] = {
    {"Pencils", pencils},
    {"Pens", pens},
    {"Chalk and Pastels", chalks},
    {"Markers", markers},
    {"Oils", oils},
    {"Acrylics", acrylics},
    {"Watercolors", watercolours},
    {"Digital Watercolors", digital_watercolours},
    {"Airbrushes", airbrushes},
    {"Liquid Ink", liquid_inks},
    {"Blenders", blenders},
    {"Erasers", erasers},
    {"Cloners", cloners},
    {"Smart Stroke Brushes", smart_stroke_brushes},
    {"Effects", effects},
    {"Image Hose", hoses},
    {"Sketch_Pad", sketch_pad_brushes},
};
