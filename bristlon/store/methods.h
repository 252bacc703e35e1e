#pragma once

#include "bristlon/store/store_row.h"

// Chooses the procedures that lay the variant's dabs, by its method, dab type, depth method and clone type and
// by what is painted on. To be called when one of these changes.
void set_pen_type();

namespace bristlon
{

// How the dabs of a brush plug-in reach the pixels: set_pen_type comes back to it for methods of plug-ins.
void keep_plugin_method(StoreDabProc entry, TileStoreProc tile, RowStoreProc row);

} // namespace bristlon

// Works out the dab's transform from the variant's angle and thinness.
void update_transform();
