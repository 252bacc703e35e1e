#pragma once

#include "platform/toolbox/types.h"
#include "tavolin/upcalls/palette_command.h"

#include <string>

class NativeBitmap;

// Somebody dragged this out of a list and let it go there: it becomes a button of the custom palette below the mouse,
// else of a new one.
void drop_palette_command(PaletteCommand command, std::shared_ptr<const NativeBitmap> picture, Point on_screen);

bool open_custom_palette_file(const std::wstring& path); // the painter's new ones from now on; else tells why not
