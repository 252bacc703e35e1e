#pragma once

#include "platform/toolbox/types.h"

#include <string>

struct WindowRecord;
struct cruiser;

// The image portfolio: a library of layers, shown in a palette.

// Where the palette takes dropped layers, in its window's coordinates. Null: it is closed or full.
WindowRecord* image_portfolio_window(Rect* drop_area);

bool image_portfolio_has(const std::string& name);

// Takes over the layer. True: it took the place of one with that name.
bool add_to_image_portfolio(cruiser* stored, const std::string& name);
