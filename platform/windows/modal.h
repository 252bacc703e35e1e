#pragma once

#include "platform/windows/handles.h"

// While it lives, only `window` and the windows that it owns take input. Scopes nest; the innermost counts.
class ModalScope
{
public:
    explicit ModalScope(HWND window);
    ~ModalScope();
    ModalScope(const ModalScope&) = delete;
    ModalScope& operator=(const ModalScope&) = delete;

private:
    HWND m_window;
};

// For a dialog that closes now: presses that wait for it go with it, unless a key has ended it, and so does the second
// press of a double click, which comes only afterwards. Whatever lies below would get them. What was done elsewhere
// meanwhile stays in its order.
void end_presses_on(HWND dialog);

// Told when a scope begins, and when it ends.
using ModalFollower = void (*)(bool begins);
ModalFollower& modal_follower();

bool is_modal_state(); // whether any scope lives
bool takes_input(HWND top_level);
bool closing_waits(); // the program's close button was pressed while nobody accepts it; see accept_closing
