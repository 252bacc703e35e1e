#pragma once

#include "tavolin/document/frisket.h"

struct canvas;
struct cruiser;
struct shape;

// Shapes as other things that look the same.

// A layer of pixels; of a shape with fill and stroke, a group of two. In no list yet. Null: nothing of it can be seen,
// or there is no memory.
cruiser* shape_to_layers(shape& object);

// A picked path of the selection: the outline, or what the stroke covers. Null: there is none.
OwnedFrisket shape_to_frisket(const shape& object, bool stroke = false);

// The selected closed shapes become the selection. Open ones stay, and the user is told.
void convert_shapes_to_selection();
