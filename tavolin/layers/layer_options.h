#pragma once

#include "tavolin/upcalls/brush_feedback.h" // preserves_transparency

// How brushes and commands treat layers. The choices hold for all of them; changes are recorded in scripts.

bool picks_up_underlying_color(); // brushes also mix with what lies below the layer
bool drops_select();              // what is dropped becomes the selection
bool auto_select_layer();         // the layer adjuster takes what lies under the pointer, else the current layer
void set_preserve_transparency(bool on);
void set_pick_up_underlying_color(bool on);
void set_drop_with_mask(bool on);
void set_auto_select_layer(bool on);
void record_layer_options(); // those that brushes go by
