#pragma once

struct canvas;

// Copies of the selected shapes above their originals, moved, scaled and turned by the same transform each time.
void duplicate_shapes(canvas& document);
void duplicate_transform_command(); // asks for that transform
