#pragma once

#include "nxcore/geometry/rect.h"
#include "platform/toolbox/types.h"

#include <cstdint>

enum class SpanMethod;
struct layer;
struct picture;
struct shape;

enum class ShapePart { Fill = 0, Stroke = 1 };

// Rows of pixels that stand for a rectangle of the document.
struct DrawingBuffer {
    uint32_t* pixels = nullptr;
    int rows = 0;
    int width = 0;
};

// From the document to the buffer: x' = a x + c y + tx, y' = b x + d y + ty.
struct DrawingTransform {
    double a = 1, b = 0, c = 0, d = 1, tx = 0, ty = 0;
    Point dragged = {}; // how much of tx and ty is a hand's, in pixels of the document: grains stay where they are
};

// Back to the document, which lies level in the buffer: the pixel that one of the buffer shows.
Point shown_pixel(const DrawingTransform& to_buffer, int h, int v);

// What the top bytes of the buffer mean.
enum class DrawingTarget {
    Opaque,      // nothing; there is paint everywhere
    Transparent, // transparency, which the result keeps
    Dye,         // the same, and the result will itself be laid down as dye
};

// Draws one part of a shape over what the buffer holds, inside `clip`, which is in the buffer's pixels.
void draw_shape(const shape& drawn, ShapePart part, const DrawingBuffer& buffer, const DrawingTransform& transform,
                const Rect& clip, DrawingTarget target = DrawingTarget::Opaque);

// The ellipse that fits into a rectangle of the document, as a polygon that strays little from it. Opacity counts to
// 65536.
void fill_ellipse(const TNxRect& place, uint32_t colour, SpanMethod method, int32_t opacity,
                  const DrawingBuffer& buffer, const DrawingTransform& transform, const Rect& clip);

// A layer of the document, not in any list yet, that looks like one part of the shape. Null: the shape has no such
// part, or there is no memory.
layer* render_shape_part(const shape& drawn, ShapePart part);

// Both parts; null for one that the shape does not have. False when there is nothing to render, or no memory.
bool render_shape_pictures(const shape& drawn, picture*& fill, picture*& stroke);
