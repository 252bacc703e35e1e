#pragma once

#include "platform/toolbox/types.h"

// Readouts of the tools: the selection's corner, that of the selected layers, and the softness of the picked paths.
void update_selection_origin_readout(bool redraw);
void update_layer_position_readout(bool redraw);
void show_picked_feather();

// The corners that the selection and layer tools show.
void UpdateInfoForMarqueeTools(Point top_left, Point bottom_right, bool redraw);
void UpdateInfoForMoveTools(Point top_left, Point bottom_right, bool redraw);
