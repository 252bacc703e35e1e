#pragma once

#include "tavolin/selection/selection_shapes.h"

struct canvas;
struct cruiser;

// Selects what a layer covers; of several selected layers what they cover together, whichever was meant. False when
// there is nothing to go by: the document itself.
bool select_layer_content(canvas* document, cruiser* item, SelectionMode mode);
void select_layer_content_command(); // of the current layer
