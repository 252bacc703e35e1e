#pragma once

struct cruiser;

// The lists of layers that the interface shows.

// After layers came, went or changed places: rebuilds the panel and keeps the classic list within its rows.
void rebuild_layers_panel();
void refresh_layers_panel_row(cruiser& object);

// Sliders and pop-ups that show the current layer's attributes.
void update_layer_controls(bool redraw);
