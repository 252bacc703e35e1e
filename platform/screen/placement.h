#pragma once

#include "platform/windows/handles.h"

// Where the program's window stands among the monitors; empty without one. A place is refused that none of them shows, or
// that is larger than all of them.
RECT place_on_monitors();
bool set_place_on_monitors(const RECT& place);
