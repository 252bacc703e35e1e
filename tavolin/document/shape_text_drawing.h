#pragma once

#include "tavolin/document/compositing_passes.h"
#include "tavolin/document/document_run.h"

struct cruiser;

// Draws a shape's fill and stroke, or a text, over what is there; `depth` draws into rows of depth. Nothing for other
// kinds.

// Into a view.
void draw_shape_or_text(const cruiser& item, Point moved, const Rect& visible, const view_band& band,
                        bool depth = false);

// Into a run of the document.
void draw_shape_or_text(const cruiser& item, const document_run& run, uint32_t* pixels, bool depth = false);
