#pragma once

struct canvas;
struct layer_transform;

// Copies of the selected shapes above their originals, moved, scaled and turned by the same transform each time.
void duplicate_shapes(canvas& document);
void duplicate_transform_command(); // asks for that transform

// What a duplicated shape does to be seen beside its original.
layer_transform& duplicate_transform();

// As the painter sets it; recorded in scripts.
struct DuplicateSettings {
    double h_offset = 100, v_offset = 100; // pixels
    double h_scale = 1, v_scale = 1;       // 1 keeps the size
    double slant = 0, angle = 0;           // degrees, against the clock
};
DuplicateSettings& duplicate_settings(); // which set_duplicate_transform changes
void set_duplicate_transform(const DuplicateSettings& settings);
void record_duplicate_transform(); // ahead of what it counts for
