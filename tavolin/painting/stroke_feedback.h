#pragma once

#include "platform/toolbox/types.h"

struct DocumentView;
struct canvas;

// What a stroke shows and asks while the pen is down.

bool option_key_is_down();
bool stroke_abort_pressed(); // Escape, or Control and the period key

// The dotted trace of a stroke that is painted when the pen lifts. Window coordinates.
void draw_stroke_trace(canvas* document, Point pixel);
void erase_stroke_trace(canvas* document, const Rect& area);

// Reminds that a selection keeps the paint out, after a stroke that lay well beside it.
void warn_of_stroke_outside_selection();
void warn_of_stroke_beyond_layer();
void warn_of_stroke_on_hidden_layer(); // once for each
void warn_of_stroke_on_empty_layer();  // whose transparency is kept; once for each
