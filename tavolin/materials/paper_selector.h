#pragma once

#include "tavolin/interface/palette_item.h"

#include <memory>

// A field with the current paper, and a list of all papers to choose from.
std::unique_ptr<PaletteItem> make_paper_selector();
