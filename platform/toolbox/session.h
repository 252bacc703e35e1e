#pragma once

#include "platform/toolbox/port.h"
#include "platform/windows/messages.h"

// What the program told when it started the toolbox session; empty outside of one.
const SessionInit& current_session();

// What the window system does with a message by itself, for frames, documents and all others.
LRESULT default_answer(HWND window, UINT message, WPARAM wparam, LPARAM lparam);

// Accelerators, then the window's own procedure.
void dispatch_to_window(MSG& message);
