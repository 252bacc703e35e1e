#pragma once

#include "platform/toolbox/quickdraw.h"
#include "tavolin/document/compositing/tile_compositing.h"
#include "tavolin/document/document_view.h"
#include "tavolin/document/view_mapping.h"

#include <vector>

struct canvas;
struct layer;
struct mask_channel;
struct picture;

const mask_channel* mask_shown_alone(const picture& shown); // instead of the picture, or null

// The passes that fill a band of a view with a picture and its layers, tile by tile on all threads.

struct RaisedLayer {
    const layer* object;
    Point dragged;
};
std::vector<RaisedLayer> raised_layers(canvas& document); // those that are shown, from the bottom up

struct ViewBand {
    ViewTarget target;
    const ViewMapping* mapping = nullptr;
    Fixed zoom = 0x10000;
    RgnHandle update_region = nullptr;                // tiles that miss it are left out; null: none are
    bool filled = false;                              // the buffer holds pixels to draw over
    bool alone = false;                               // without other frames of a movie, which its own window may show
    const std::vector<RaisedLayer>* relief = nullptr; // that is lit, beside the picture's own; null: nothing is
    // Takes the parts of the picture that are shown by some of their pixels, because all would take long; null: none
    // may be.
    std::vector<Rect>* coarse_parts = nullptr;
};

void composite_color_pass(picture& shown, const ViewBand& band);
void composite_depth_pass(const canvas& document, const std::vector<RaisedLayer>& raised, const ViewBand& band);
// Lights a part of the picture by its depth, which is composed at the picture's own scale. Slopes also hang on the
// pixels above and to the left.
void composite_relief_pass(canvas& document, const ViewBand& band, const Rect& visible);
inline Rect with_neighbours(const Rect& part)
{
    return {int16_t(part.top - 1), int16_t(part.left - 1), part.bottom, part.right};
}

// With the picture's corner in that of the window. The divisor is a power of 2, up to 16.
const ViewMapping& view_reduced_by(int divisor);
// Where it shows a part of the picture.
inline Rect reduced_rect(const Rect& part, int divisor)
{
    return {int16_t(part.top / divisor), int16_t(part.left / divisor), int16_t(part.bottom / divisor),
            int16_t(part.right / divisor)};
}

// How far from their place a document's selected layers are shown, while they are dragged.
Point shown_drag_offset(const canvas& document);
