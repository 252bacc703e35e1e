#pragma once

#include "tavolin/interface/palette_item.h"

#include <memory>
#include <vector>

// What the property bar offers for the tools. A section belongs to one tool or to a few.
enum class PropertySection : int16_t {
    Magnifier = 1,
    Hand = 2,
    RotatePage = 3,
    Brush = 4,
    Selection = 6,
    LayerAdjuster = 7,
    PaintBucket = 8,
    NewShape = 9,
    Text = 12,
    ShapeSelection = 14,
    MagicWand = 16,
    Crop = 17,
    PathAdjuster = 18,
    PerspectiveGrid = 19,
    RubberStamp = 20,
    Cloner = 21,
    Eraser = 22,
    Dodge = 23,
    Burn = 24,
    DivineProportion = 25,
    LayoutGrid = 26,
    Transform = 27,
};

struct PropertyItem {
    std::unique_ptr<PaletteItem> item;
    int width; // at scale 1
    std::vector<PropertySection> sections;
};
