#pragma once

#include <cstdint>

// The fonts of dialogs and palettes, for the current port.
void use_ui_font();
void use_small_ui_font();
void use_slider_font();
