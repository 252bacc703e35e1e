#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>

// Layers for paint that flows. Each becomes the current one; false when it cannot be made.
bool create_water_color_layer();
bool new_liquid_ink_layer(bool make_current, int16_t name_id);

struct DirtyRect;
struct canvas;
struct layer;
struct picture;

// Empty ones over a rectangle of a document, or all of it, that stand in no list yet; null when memory runs out.
layer* new_water_color_layer(canvas* document, const Rect* area);
layer* new_liquid_ink_layer_for_rect(canvas* document, const Rect* area);

// One step of the flow of a watercolour layer, unless it waits for the end of the stroke, and its new look. The area
// grows by what the paint reached.
void flow_water_color(picture* target, DirtyRect& area);
void render_liquid_ink(picture* target, const Rect& area);
