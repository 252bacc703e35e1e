#pragma once

#include "tavolin/document/compositing/compositing_passes.h"
#include "tavolin/document/compositing/document_run.h"
#include "tavolin/shapes/shape_drawing.h"

struct cruiser;

// From the document to its window.
DrawingTransform view_transform(const ViewMapping& mapping);

bool is_drawing(const cruiser& item); // a shape or a text: it has no pixels

// Draws a shape's fill and stroke, or a text, over what is there. Nothing for other kinds.

// Into pixels of which each shows one of the document, or one of some: `step` is from one to the next.
void draw_shape_or_text(const cruiser& item, Point moved, const Rect& visible, int step, const ViewTarget& target);

// Into a run of the document.
void draw_shape_or_text(const cruiser& item, const DocumentRun& run, uint32_t* pixels,
                        DrawingTarget target = DrawingTarget::Opaque);
