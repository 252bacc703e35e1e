#pragma once

#include "tavolin/document/compositing/compositing_passes.h"
#include "tavolin/document/compositing/document_run.h"
#include "tavolin/shapes/shape_drawing.h"

struct cruiser;

// From the document to its window.
drawing_transform view_transform(const view_mapping& mapping);

bool is_drawing(const cruiser& item); // a shape or a text: it has no pixels

// Draws a shape's fill and stroke, or a text, over what is there. Nothing for other kinds.

// Into a view.
void draw_shape_or_text(const cruiser& item, Point moved, const Rect& visible, const view_band& band);

// Into a run of the document.
void draw_shape_or_text(const cruiser& item, const document_run& run, uint32_t* pixels,
                        DrawingTarget target = DrawingTarget::Opaque);
