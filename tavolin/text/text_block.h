#pragma once

#include "nxcore/geometry/rect.h"
#include "nxcore/strings/wide_string.h"
#include "platform/toolbox/types.h"
#include "tavolin/shapes/shape_drawing.h"
#include "tavolin/upcalls/ended_pictures.h"

struct EventRecord;
struct canvas;
struct text_block;
struct text_cruiser;

// What documents ask of the text in a text layer.

bool text_is_empty(const text_block& text);

// Draws the text over what the buffer holds, inside `clip`, which is in the buffer's pixels.
void render_text_into_buffer(const text_block& text, const DrawingBuffer& buffer, const DrawingTransform& transform,
                             const Rect& clip, DrawingTarget target);

void offset_text(text_block& text, int dh, int dv);
text_cruiser* duplicate_text_layer(const text_cruiser& original);

// The text with its settings as documents store it. What the 8-bit text in it cannot hold stands beside it there.
Handle write_text_record(const text_block& text);       // null when memory runs out
bool read_text_record(text_block& text, Handle record); // false: unusable
TNxPoint text_place(const text_block& text);            // where it begins, 16.16; the record tells whole pixels
void place_text(text_block& text, TNxPoint place);
TNxStringUTF8 text_get_string(const text_block& text);
void text_set_string(text_block& text, const TNxStringUTF8& string);

// An empty text, not yet in the document's stack; null when memory runs out.
text_cruiser* new_text_layer(TNxPoint position, canvas* document);

// What of a text lies at a picture point, 16.16: how much of the pixel it covers, 0 to 255.
struct TextHit {
    uint8_t letters = 0;
    uint8_t shadow = 0;
    bool shadow_inside = false; // it shows within the letters
};
TextHit text_hit_test(const text_block& text, TNxPoint point);

// Moves the shadow away from its letters, from the press until the release, as an undo step.
void drag_text_shadow(text_cruiser& object, const EventRecord& press);
