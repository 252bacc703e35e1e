#pragma once

#include "platform/toolbox/types.h"

struct canvas;
struct cruiser;
struct picture;
struct shape;

// What documents and undo ask of layers that are more than pixels.

// By whole pixels, with its mask, its outline and its members. The mask covers the document that the layer stands in,
// or comes to; null: none.
void offset_layer(const canvas* document, cruiser* moved, int dh, int dv);

void shape_compute_bounds(shape& object); // of outline and stroke
// After any change of outline or attributes: the bounds, and no picture of how the shape looked before.
void refresh_shape(shape& object);
// After older pixels came back, on which another light may have fallen.
void light_ink_anew(picture& painted);

// Points are selected with their layers: for whoever selects other layers.
void deselect_points_of_others(canvas& document);

// Queues the redraw of a layer with its marks, or of all when it is the document itself.
void note_layer_changed(canvas* document, cruiser* changed);

// After a rectangle of a document changed (null: all of it), or a layer in it: the plug-in layers above take it up,
// and `redraw` asks the view for it. `include_layer` counts the changed layer among them.
void update_plugin_layers_rect(picture* document, cruiser* changed, const Rect* area, bool redraw, bool include_layer);
