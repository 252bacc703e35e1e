#pragma once

// All installed fonts, by family and style. The current text changes while the painter chooses; what was chosen last
// comes into the font menu.
void choose_font_in_dialog();
