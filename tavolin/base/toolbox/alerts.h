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

// Those that several parts of the program show.
enum AlertMessage : int16_t {
    message_out_of_memory = 11,
    message_not_saved = 20,
    message_picture_too_large = 21, // in pixels
    message_no_new_document = 73,
    message_temporary_disk_full = 74,
    message_library_is_full = 246,
    message_nothing_changed = 249, // for lack of memory
    message_library_is_read_only = 563,
    message_no_new_layer = 590,
    message_name_is_taken = 604,
    message_no_paint_target = 606,
};

int16_t stop_alert_text(const char* text);
int16_t alert_ind_string(int16_t list, int16_t item, ConstPascal text = nullptr); // `text` instead of the item
int16_t alert_error_code(int16_t item, OSType code, const char* message = nullptr);
