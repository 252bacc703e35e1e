#pragma once

#include "platform/windows/window.h"

#include <functional>
#include <string>

// The field in which a painter types a value in a palette. There is one at a time. It has the keys until Return, Escape
// or a press elsewhere gives them back to the document; Escape leaves the value as it was. Tab goes on to the next
// value.

struct TypingField {
    HWND window; // of the palette
    RECT place;  // there
    std::wstring text;
    std::function<void(const std::wstring& text)> accept;
    std::function<std::wstring(int steps)> step; // the arrows up and down; answers the new text
    std::function<void(bool backwards)> go_on{}; // Tab: opens the next field; empty: there is none
    std::function<void()> end{};                 // after all this, however it was left
};
void open_typing_field(TypingField field);
void close_typing_field(bool accept); // what was typed counts only when it says something else than before

// Ctrl+Y and Ctrl+Shift+Z bring back what Ctrl+Z took from a field. False: it is another key, or there is nothing to
// bring back; then it may be a command.
bool redo_typing(HWND field, WNDPROC procedure, int key);

// Whether a field has no use for a key that went down, which then is a command: Ctrl+S, but not Ctrl+C. Ctrl+Z takes
// back what was typed; in a field that is `unchanged` it is a command, too.
bool is_command_while_typing(int key, bool unchanged = false);
