#pragma once

// Edits the colours of the current gradient in a dialog. Palettes show every change at once; the library keeps the
// gradient as it was until it is saved.
void edit_gradation();
