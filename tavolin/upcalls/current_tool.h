#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>

// The tool that takes the pen, by its kind. Scripts store the numbers.
enum class ToolKind : int16_t {
    None = 0,
    Brush = 1,
    LayerAdjuster = 2,
    Transform = 3,
    RectangularSelection = 4,
    OvalSelection = 5,
    Lasso = 6,
    PolygonSelection = 7,
    MagicWand = 8,
    Crop = 9,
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
    Dodge = 21,
    Burn = 22,
    DivineProportion = 23,
    LayoutGrid = 24,
    PerspectiveGrid = 25,
    Cloner = 26,
    RubberStamp = 27,
    Eraser = 28,
    Dropper = 29,
    PaintBucket = 30,
    Magnifier = 31,
    Hand = 32,
    RotatePage = 33,
    ShapePicking = 34, // the shape selection after a double click; shows the same button
};
inline constexpr int16_t last_tool_kind = 34;

constexpr bool is_tool_kind(int kind)
{
    return kind >= 1 && kind <= last_tool_kind;
}

// Pens, shape selection, scissors and the point tools.
constexpr bool is_path_tool(ToolKind kind)
{
    return kind == ToolKind::ShapePen || kind == ToolKind::QuickCurve || kind == ToolKind::ShapePicking ||
           (kind >= ToolKind::ShapeSelection && kind <= ToolKind::ConvertPoint);
}

// The path tools, rectangle and oval.
constexpr bool is_shape_tool(ToolKind kind)
{
    return is_path_tool(kind) || kind == ToolKind::ShapeRectangle || kind == ToolKind::ShapeOval;
}

// They show the caret, the frame and the curve of texts.
constexpr bool edits_texts(ToolKind kind)
{
    return kind == ToolKind::Text || kind == ToolKind::ShapeSelection || kind == ToolKind::AddPoint ||
           kind == ToolKind::RemovePoint;
}

ToolKind current_tool_kind();
void new_tool(ToolKind kind); // makes one of that kind current; the present one may refuse

// The same by the painter's own choice. Cloner, stamp, dodge and burn begin with free strokes.
void choose_tool(ToolKind kind);

// The same for a tool that the program had put away: what taking it up does to a picture is not done once more.
void give_back_tool(ToolKind kind);

void record_current_tool(); // scripts begin with it

// After the painter chose a brush: what comes next is painting. The cloner stays with brushes of its own category.
void take_up_brush();

// Members of a group share a button in the toolbox, which remembers the one that was chosen last.
int current_sub_tool();
void choose_sub_tool(int index);

// By the button of the toolbox, from 0; a brush creator pad has seven buttons of its own.
ToolKind toolbox_tool(int button);
void choose_toolbox_button(int button);

// A double click on its button is the short way to what a tool is mostly used for, such as showing the whole picture.
void double_click_toolbox_button(int16_t button);
void double_click_tool_by_name(ConstPascal name);

bool space_bar_is_down(); // the hand takes the place of the current tool

void reset_current_tool(); // to the settings that it came with

// At the end of the program: keeps what the current tool would store when another one took its place.
void put_current_tool_away();

// False for kinds that this program does not have yet.
bool has_tool(ToolKind kind);

// On a brush creator pad only painting, selecting and moving the view make sense.
bool is_allowed_tool(ToolKind kind);
