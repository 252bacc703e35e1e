#pragma once

#include "tavolin/interface/palette_item.h"

#include <memory>

// Controls that show the current gradient in all the ways that it can lie.
std::unique_ptr<PaletteItem> make_gradient_ring();   // turns it; with the command key it winds a spiral
std::unique_ptr<PaletteItem> make_gradient_types();  // linear, around the centre, from the centre, spiral
std::unique_ptr<PaletteItem> make_gradient_orders(); // there and back, twice, the other way round
