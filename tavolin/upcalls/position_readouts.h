#pragma once

// Readouts of the tools: the selection's corner, that of the selected layers, and the softness of the picked paths.
void update_selection_origin_readout(bool redraw);
void update_layer_position_readout(bool redraw);
void show_picked_feather();
