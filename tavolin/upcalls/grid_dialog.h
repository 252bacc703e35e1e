#pragma once

struct GridSpec;

// Lets the user change the lines of a grid; false, and no change, when that is cancelled.
bool grid_dialog(GridSpec& grid);

// The same for the grid over the documents.
void edit_canvas_grid();
