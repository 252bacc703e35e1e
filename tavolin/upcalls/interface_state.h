#pragma once

#include <cstdint>

// Brings the Last Effect items of the menus in line with what they would act on.
void update_last_effect_items();

// Tells menu items and buttons that are bound to a state of the program (see ui_conditions.h) what it is now: 0 no,
// 1 yes; 2 changes nothing. Palettes tell by their visibility ids whether they are shown.
void set_ui_state(int16_t state, int32_t value);
int16_t told_ui_state(int16_t state); // the last value; before, 0 or 2

// Brings everything that is bound to any state up to date.
void refresh_ui_state();

// Greys the menus while a dialog waits. Whoever ends a dialog restores what it found.
void set_menu_bar_modal(bool modal);
bool menu_bar_is_modal();

struct ModalMenuBar {
    ModalMenuBar() : before(menu_bar_is_modal()) { set_menu_bar_modal(true); }
    ~ModalMenuBar() { set_menu_bar_modal(before); }
    ModalMenuBar(const ModalMenuBar&) = delete;

private:
    const bool before;
};

// After documents came, went or became the clone source.
void rebuild_window_menu();
