#pragma once

#include <string>

class TNxStringUTF8;

// Questions and notices in a box with the program's name as its title. While alerts are silenced the text goes to the
// alert log and the answer is 1.

enum class MessageBoxType {
    Ok = 1,               // 1
    OkCancel = 2,         // OK 1, Cancel 2
    CancelOk = 3,         // Cancel is the default. OK 2, Cancel 3
    NoYes = 4,            // No is the default. Yes 2, No 1
    YesNo = 5,            // Yes 1, No 2
    YesNoCancel = 6,      // Yes 1, No 2, Cancel 3
    CancelOkOnTop = 7,    // as 3
    YesNoCancelOnTop = 8, // as 6
};

int show_message_box(const std::wstring& text, MessageBoxType type = MessageBoxType::Ok);

// Every "%s" of the text becomes the argument.
void message_box_text(const std::wstring& text, const TNxStringUTF8& argument);

// A text of the category "Message Boxes", or a path with its own category.
int message_box_by_key(const std::string& key, MessageBoxType type = MessageBoxType::Ok);

// An item of string list 32.
int message_box_ind_string(int16_t item);
