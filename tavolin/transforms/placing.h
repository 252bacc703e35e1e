#pragma once

// Asks for a file, its size and its place, and puts it into the current document as a layer that can still be pulled.
void place_command();

// Changes how the current layer shows another picture, by numbers.
void set_transform_dialog();
