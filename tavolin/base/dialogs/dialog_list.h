#pragma once

#include "platform/toolbox/dialogs.h"
#include "platform/toolbox/lists.h"

// A list of lines that fills the place of a user item, together with its scroll bar and its frame. One line is chosen.
ListHandle new_dialog_list(DialogPtr dialog, int16_t item);
void draw_dialog_list(DialogPtr dialog, ListHandle list);
