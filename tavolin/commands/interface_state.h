#pragma once

#include <cstdint>

// Brings the Last Effect items of the menus in line with what they would act on.
void update_last_effect_items();

// Tells menu items and buttons that are bound to a state of the program.
void set_ui_state(int16_t state, int32_t value);

// Greys the menu bar while a dialog waits.
void set_menu_bar_modal(bool modal);

// After documents came, went or became the clone source.
void rebuild_window_menu();
