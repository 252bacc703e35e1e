#pragma once

// Readouts of the tools: the selection's corner, and that of the selected layers.
void update_selection_origin_readout(bool redraw);
void update_layer_position_readout(bool redraw);
