#pragma once

// Edits the colours of the current gradient in a dialog. Palettes show every change at once; the library keeps the
// gradient as it was until it is saved.
void edit_gradation();

// The selected point takes the colour that was just chosen in a palette.
void set_point_colour_from_selection();
