#pragma once

// How brushes treat the current layer. The choice holds for all layers; changes are recorded in scripts.

bool preserves_transparency();    // paint stays where the layer has some
bool picks_up_underlying_color(); // brushes also mix with what lies below the layer
void set_preserve_transparency(bool on);
void set_pick_up_underlying_color(bool on);
