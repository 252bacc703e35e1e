#pragma once

// Redraws everything that shows the current colours.
void redraw_color_objects();
