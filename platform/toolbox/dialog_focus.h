#pragma once

#include "platform/toolbox/dialogs.h"

// The push button to which Tab has brought the keyboard: Return presses it. 0: something else has the keyboard.
int16_t button_with_keyboard(DialogPtr dialog);

bool text_field_has_keyboard(WindowPtr window); // false for a window that is no dialog
