#pragma once

struct canvas;
struct CanvasMargins;

// Asks for another size and resolution of the current document, and gives it both.
void resize_image_command();

// The same with an answer; a factor of 1 changes only the resolution.
void apply_image_size(canvas& document, double factor, float resolution);

bool ask_canvas_margins(const canvas& document, CanvasMargins& margins); // false: cancelled
