#pragma once

#include "platform/toolbox/types.h"

struct canvas;
struct layer;
struct picture;

// Copies of what is selected in a document or in one of its layers, with the layer's mask. They lie where it lay, stand
// in no list yet, and have neither name nor methods.

struct LiftedArea {
    Rect area = {};      // in document coordinates
    bool masked = false; // the selection weakens what it protects; else the whole rectangle counts
};

// Null when memory runs out. From watercolour and liquid ink comes a layer of the same kind, else an image layer.
layer* lift_selected(canvas& document, picture& source, const LiftedArea& lifted);
