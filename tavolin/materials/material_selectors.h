#pragma once

#include "tavolin/interface/palette_item.h"

#include <memory>

// Fields that show a material in use, each with a list to choose another.
std::unique_ptr<PaletteItem> make_gradient_selector();
std::unique_ptr<PaletteItem> make_pattern_selector();
std::unique_ptr<PaletteItem> make_weave_selector();
std::unique_ptr<PaletteItem> make_nozzle_selector(); // behind those of the libraries stands one made of the layers

std::unique_ptr<PaletteItem> make_fill_selector(); // of whatever fills pour now
