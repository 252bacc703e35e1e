#pragma once

#include "platform/toolbox/types.h"
#include "tavolin/upcalls/selections.h"

struct canvas;
struct cruiser;
struct layer;

// Commands on the mask of the current layer.
void create_layer_mask(canvas& document);
void create_layer_mask_from_transparency(canvas& document);
void apply_layer_mask(canvas& document);
void toggle_layer_mask_enabled(canvas& document);

// Their pixel steps; false when memory runs out.
bool apply_layer_mask_pixels(cruiser* owner);
bool layer_mask_from_transparency(layer* source, layer* destination, const Rect& container, bool move);
