#pragma once

#include "bristlon/host/brush_variant.h"

#include <cstdint>

// The brushes that tools bring along. Each stays as the painter left it: the erasers as files among the user's brushes,
// the others as records of the settings, by these numbers.
enum class ToolBrush : int16_t {
    HardEraser = -2,
    SoftEraser = -1,
    FirstStamp = 1,
    SecondStamp = 2,
    Dodge = 5,
    Burn = 6,
};

BrushVariant load_tool_brush(ToolBrush which);
void store_tool_brush(ToolBrush which, const BrushVariant& brush);

// As it came: shipped, or else built in.
BrushVariant default_tool_brush(ToolBrush which);

// What the brush is in recordings before they tell what was changed about it. Tools that have two share this one.
BrushVariant recorded_tool_brush(ToolBrush which);
