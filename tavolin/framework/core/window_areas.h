#pragma once

#include "tavolin/framework/core/unit_value.h"

// What lengths in layouts refer to, in pixels.

Utility::Bounds get_main_screen_rect(); // the monitor that shows the program
Utility::Bounds get_main_window_rect(); // on the screen
Utility::Bounds get_main_client_rect(); // (0, 0) and what the main window holds

double layout_unit(); // 0.8 of the height of a menu bar
double layout_pixels_per_inch();
