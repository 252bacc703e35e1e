#pragma once

#include "platform/toolbox/types.h"

struct canvas;
struct cruiser;
struct layer;

// Copies of layers, unlinked, with all that belongs to the layer. Null when memory runs out, the user cancels, or the
// kind of layer cannot be copied so; the source stays as it is.

// `area`, in document coordinates, gives the copy of an image layer another extent, and leaves out its floaters and all
// pixels: the caller makes others.
cruiser* copy_layer_to_new_layer(cruiser* source, const Rect* area = nullptr);

// Into another document: image and watercolour layers only, and whole.
cruiser* copy_cruiser(canvas* target, cruiser* source, const Rect* area = nullptr);

// An image layer with the same databases, invisible until the caller sets its attributes.
layer* copy_layer_as_image_layer(layer* source);
