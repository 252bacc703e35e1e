#pragma once

struct canvas;
struct canvas_margins;

// Asks for another size and resolution of the current document, and gives it both.
void resize_image_command();

bool ask_canvas_margins(const canvas& document, canvas_margins& margins); // false: cancelled
