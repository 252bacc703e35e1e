#pragma once

#include "platform/windows/handles.h"

namespace Framework
{

class Palette;

// The place of a layout's palette among those of the program: with their title, their way of moving, and kept from one
// start to the next. Its id names the source that says whether it is shown, "ID-shown".
void join_palettes(Palette& palette);
void leave_palettes(Palette& palette);
void show_among_palettes(Palette& palette, bool show);

// Those that layouts put at an edge of the main window have it first: what they leave of the area.
RECT area_beside_docked_elements(RECT area);

} // namespace Framework
