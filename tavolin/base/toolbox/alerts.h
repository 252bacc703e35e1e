#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>

// Notices that wait for an answer. The result is the item that closed them, 1 for the first button. While alerts
// are silenced they beep, go to the alert log and answer 1.

// An alert resource by its number.
int16_t note_alert(int16_t number);
int16_t stop_alert(int16_t number);
int16_t caution_alert(int16_t number);

// An item of the program's messages, string list 1.
int16_t show_alert_message(int16_t item);
int16_t note_alert_message(int16_t item);
int16_t caution_alert_message(int16_t item);
int16_t stop_alert_146_message(int16_t item);

int16_t stop_alert_text(const char* text);
int16_t alert_ind_string(int16_t list, int16_t item, ConstPascal text = nullptr); // `text` instead of the item
int16_t alert_error_code(int16_t item, OSType code, const char* message = nullptr);
