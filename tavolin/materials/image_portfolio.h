#pragma once

#include "platform/toolbox/types.h"

#include <string>

struct WindowRecord;
struct cruiser;

// The image portfolio: a library of layers, shown in a palette.

// Where the palette takes dropped layers, in its window's coordinates. Null: it is closed or full.
WindowRecord* image_portfolio_window(Rect* drop_area);

bool image_portfolio_has(const std::string& name);

// Keeps a copy, in the place of one with that name. False when it cannot be written.
bool store_in_image_portfolio(const cruiser& original, const std::string& name);
