#pragma once

#include "tavolin/transforms/reshaping.h"

#include <cstdint>

// Turning layers and documents. Angles are in degrees and count against the clock.

// The document with all its layers; its canvas grows around what is turned.
void rotate_canvas(double angle);
void rotate_canvas_dialog();

// The selected layers, each about the middle of the current one.
void rotate_selected_layers(double angle);

// In percent, about the same middle.
void scale_selected_layers(double horizontal, double vertical);

// The selected layers get any other shape, as one step of Undo. False: stopped, or no memory.
bool reshape_selected_layers(canvas& document, int16_t name, int16_t progress_title, const QuadOfBounds& shape);
