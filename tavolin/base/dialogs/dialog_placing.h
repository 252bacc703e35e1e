#pragma once

#include "platform/toolbox/dialogs.h"

// Dialogs from resources, placed on the monitor where the program is: centred across, and down at a part of the free
// height in percent. Null when the dialog is missing.
DialogPtr get_new_dialog_placed(int16_t id, WindowPtr behind, int16_t percent);
DialogPtr get_new_dialog_centered(int16_t id, WindowPtr behind = nullptr);
DialogPtr get_new_dialog_shown(int16_t id, WindowPtr behind = nullptr); // centred, ready for its events

// Keeps the whole window on the screen, below the menu bar.
void move_window_on_screen(WindowPtr window, int h, int v);

Point window_global_origin(WindowPtr window);               // of its content
void inval_window_rect(WindowPtr window, const Rect& rect); // null: nothing

// A frame around items that belong together; the title is that of another item, 0: none.
void draw_group_box(DialogPtr dialog, const Rect& rect, int16_t title_item);
