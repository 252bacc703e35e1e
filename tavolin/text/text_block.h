#pragma once

#include "tavolin/shapes/shape_drawing.h"

struct text_block;
struct text_cruiser;

// What documents ask of the text in a text layer.

void dispose_text_block(text_block* text); // null is allowed
bool text_is_empty(const text_block& text);

// Draws the text over what the buffer holds, inside `clip`. With `opaque` the buffer is known to cover.
void render_text_into_buffer(const text_block& text, const drawing_buffer& buffer, const drawing_transform& transform,
                             const Rect& clip, bool opaque);

void offset_text(text_block& text, int dh, int dv);
text_cruiser* duplicate_text_layer(const text_cruiser& original);
