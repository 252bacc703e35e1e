#pragma once

#include "bristlon/host/brush_variant.h"

#include <optional>

// Paint methods as the menus group them.

enum class MethodCategory : int16_t {
    Buildup = 0,
    Cover = 1,
    Eraser = 2,
    Drip = 3,
    Mask = 4, // shows the list of Cover
    Cloning = 5,
    Wet = 6,
    DigitalWet = 7,
    Marker = 8,
    PlugIn = 9,
    None = 10,
};

struct MethodPlace {
    MethodCategory category = MethodCategory::None;
    int16_t index = 0; // in the category's menu, from 0
};

MethodPlace find_method(PaintMethod method);
std::optional<PaintMethod> method_at(MethodPlace place);

int16_t current_method_category(); // of the current variant
inline bool is_cloning_method(const BrushVariant& variant)
{
    return find_method(variant.pen_type).category == MethodCategory::Cloning;
}
