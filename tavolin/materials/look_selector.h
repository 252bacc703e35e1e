#pragma once

#include "tavolin/interface/palette_item.h"

#include <memory>

// A field with the current look, and a list of all looks to paint with.
std::unique_ptr<PaletteItem> make_look_selector();
