#pragma once

#include "nxcore/geometry/rect.h"
#include "platform/toolbox/types.h"

#include <cstdint>

struct picture;
struct shape;

enum class ShapePart { Fill = 0, Stroke = 1 };

// Rows of pixels that stand for a rectangle of the document.
struct drawing_buffer {
    uint32_t* pixels = nullptr;
    int rows = 0;
    int width = 0;
};

// From the document to the buffer: x' = a x + c y + tx, y' = b x + d y + ty.
struct drawing_transform {
    double a = 1, b = 0, c = 0, d = 1, tx = 0, ty = 0;
};

// Draws one part of a shape over what the buffer holds, inside `clip`, which is in the buffer's pixels. `depth` draws
// into rows of depth.
void draw_shape(const shape& drawn, ShapePart part, const drawing_buffer& buffer, const drawing_transform& transform,
                const Rect& clip, bool depth = false);

// Renders fill and stroke into new pictures, with the shape's methods and opacities; null for a part that the shape
// does not have. False when there is nothing to render, or no memory.
bool render_shape_pictures(const shape& drawn, picture*& fill, picture*& stroke);

void shape_compute_bounds(shape& object);
bool point_in_shape_fill(TNxPoint point, const shape& object); // 16.16 document coordinates
bool point_on_shape_stroke(TNxPoint point, const shape& object);
bool point_near_shape_outline(TNxPoint point, const shape& object);
void offset_shape(shape& object, Fixed dh, Fixed dv);
shape* copy_shape(const shape& original);
