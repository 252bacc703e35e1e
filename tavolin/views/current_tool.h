#pragma once

#include <cstdint>

// The tool that takes the pen, by its kind.
enum class ToolKind : int16_t {
    None = 0,
    Brush = 1,
    LayerAdjuster = 2,
    Transform = 3,
    RectangularSelection = 4,
    OvalSelection = 5,
    Lasso = 6,
    PathAdjuster = 10,
    ShapePen = 11,
    QuickCurve = 12,
    ShapeRectangle = 13,
    ShapeOval = 14,
    Text = 15,
    ShapeSelection = 16,
    Scissors = 17,
    AddPoint = 18,
    RemovePoint = 19,
    ConvertPoint = 20,
    Cloner = 26,
    RubberStamp = 27,
    PaintBucket = 30,
    ShapePicking = 34, // the shape selection after a double click
};

ToolKind current_tool_kind();
void new_tool(ToolKind kind); // makes one of that kind current
