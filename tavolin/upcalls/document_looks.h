#pragma once

#include "bristlon/host/picture.h"
#include "platform/toolbox/quickdraw.h"

#include <cstdint>

class NativeBitmap;
struct canvas;

// Whoever changes a document asks for a new look of it.

// Later, of a rectangle of a picture, or of all of it.
void invalidate_picture_rect(PictureRecord* target, const Rect* rect);

// The same for whoever told the layers that follow it himself.
void invalidate_in_view(canvas& document, const Rect& area);

// Now. `update_region`, in window coordinates, limits it further. True: it could not be drawn.
bool canvas_render_rect(canvas* document, const Rect* picture_rect, RgnHandle update_region = nullptr);

// A small picture that fits a square; null when memory runs out.
const NativeBitmap* get_document_thumbnail(canvas& document, int16_t size);
