#pragma once

#include "platform/toolbox/types.h"
#include "tavolin/document/shape.h"

#include <bitset>
#include <string>

struct canvas;

// How shapes look: of all that are selected together, or of those that will be drawn.

// In the order in which scripts tell them.
enum class ShapeAttribute {
    Stroked = 0,
    StrokeColour,
    StrokeWidth,
    StrokeOpacity,
    Cap,
    Join,
    MiterLimit,
    Filled,
    FillColour,
    FillOpacity,
    EvenOdd,
    Flatness,
    Name,
};
inline constexpr size_t shape_attribute_count = 13;
using ShapeAttributeSet = std::bitset<shape_attribute_count>;

inline ShapeAttributeSet only(ShapeAttribute which)
{
    return ShapeAttributeSet().set(size_t(which));
}

struct ShapeLook {
    bool stroked = false;
    uint32_t stroke_colour = 0; // 0x00RRGGBB
    Fixed stroke_width = 0;
    uint16_t stroke_opacity = 0xFFFF;
    int16_t cap = 0, join = 0;
    Fixed miter_limit = 0;
    bool filled = false;
    uint32_t fill_colour = 0;
    uint16_t fill_opacity = 0xFFFF;
    bool even_odd = false;
    int16_t flatness = 0;
    std::string name;
};
ShapeLook look_of_shape(const shape& object);
void give_look(shape& object, const ShapeLook& look, const ShapeAttributeSet& which);

// Of the selected shapes: the look of the first one, and in what all of them agree; nothing without any.
struct CommonLook {
    ShapeLook look;
    ShapeAttributeSet agreed;
    int shapes = 0;

    bool Agrees(ShapeAttribute which) const { return agreed[size_t(which)]; }
};
CommonLook common_look(canvas& document);

// A change may follow the pointer: one step at its beginning, any number of changes, one record at its end.
void begin_look_change(canvas& document, int16_t undo_name = 214);
void change_look(canvas& document, const ShapeLook& look, const ShapeAttributeSet& which);
void record_look_change(const ShapeLook& look, const ShapeAttributeSet& which);

void set_look(canvas& document, const ShapeLook& look, const ShapeAttributeSet& which); // all of that at once

// Of new shapes; stored for the next start, and recorded.
void set_default_look(const ShapeLook& look);

// The selected shapes take a colour of new ones. As steps, recorded in scripts.
void take_default_fill_colour(canvas& document);
void take_default_stroke_colour(canvas& document);

// --- What the tools show and change: new shapes for those that draw, the selected ones for those that select.

bool tool_changes_default_look();
ShapeLook shown_look();
void change_shown_look(const ShapeLook& look, ShapeAttribute which);
void refresh_shape_attribute_controls(); // after other shapes were selected, or the tool changed

// As the current tool begins: in the painter's colours, paths stroked and other shapes filled.
void reset_default_look();

// The painter's two colours become those of stroke and fill while a shape tool is in use.
bool follow_painters_colours();

// Asks for all attributes: of the selected shapes, or without any of new ones.
void shape_attributes_command();
