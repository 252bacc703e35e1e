#pragma once

// Turning layers and documents. Angles are in degrees and count against the clock.

// The document with all its layers; its canvas grows around what is turned.
void rotate_canvas(double angle);
void rotate_canvas_dialog();

// The selected layers: shapes about the middle of all of them, others about that of the current one.
void rotate_selected_layers(double angle);

// In percent, about the same middle.
void scale_selected_layers(double horizontal, double vertical);
