#pragma once

#include "platform/toolbox/quickdraw.h"
#include "tavolin/document/compositing/tile_compositing.h"
#include "tavolin/document/document_view.h"
#include "tavolin/document/view_mapping.h"

struct picture;

// The passes that fill a band of a view with a picture and its layers, tile by tile on all threads.

struct view_band {
    view_target target;
    const view_mapping* mapping = nullptr;
    Fixed zoom = 0x10000;
    RgnHandle update_region = nullptr; // tiles that miss it are left out; null: none are
    bool filled = false;               // the buffer holds pixels to draw over
};

void composite_color_pass(picture& shown, const view_band& band);
void composite_depth_pass(picture& shown, const view_band& band);

// Where selected layers are shown while they are dragged.
Point& layer_drag_offset();
