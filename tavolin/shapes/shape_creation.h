#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>

struct canvas;
struct shape;

// New shape layers. They look as the default shape does.

enum class ShapeKind : int16_t { General = 100, Rectangle = 101, Oval = 102 };

// Named and without points; in no list yet.
shape* new_shape_layer(canvas& document, ShapeKind kind = ShapeKind::General);

// A closed outline inside the rectangle, clockwise.
void make_rectangle_outline(shape& object, const Rect& area);
void make_oval_outline(shape& object, const Rect& area);

// On top of the stack, as an undo step of that name, and makes it current.
void add_shape_layer(canvas& document, shape& made, uint16_t undo_name);

// The same for a rectangle or an oval, recorded in scripts.
shape& new_shape_from_rect(canvas& document, const Rect& area, ShapeKind kind);
