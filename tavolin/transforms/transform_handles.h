#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>

struct EventRecord;
struct canvas;

// A press on one of the selected layers' handles drags it. False: there was none.
bool transform_handle_mouse_down(canvas& document, const EventRecord& press);

// What the pointer shows over such a handle, at a place of the window; 0: there is none.
int16_t transform_handle_cursor(const canvas& document, Point place, bool command);
