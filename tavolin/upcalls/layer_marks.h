#pragma once

struct canvas;

// Draws the marks of the chosen layers where they belong now, at once: for drags that change layers as they go.
void redraw_layer_marks(canvas& document);

bool layer_indicators_shown();
void toggle_layer_indicators();
