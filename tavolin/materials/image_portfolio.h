#pragma once

#include "platform/toolbox/types.h"

#include <string>

struct WindowRecord;
struct canvas;
struct cruiser;

// The image portfolio: a library of layers, shown in a palette. Scripts know which one is open and what was placed.

bool image_portfolio_has(const std::string& name);
bool run_open_image_portfolio(); // asks which
bool open_portfolio_file(const std::wstring& path);
void record_portfolio_change(); // which one is open

// A new layer or group around a place of the picture or, without one, in the middle of what the window of the current
// document shows. False: the portfolio does not have it, or there is no memory.
bool place_portfolio_item(canvas& document, const std::string& name, Point middle);
bool place_portfolio_item(const std::string& name);

// Keeps a copy, in the place of one with that name. False when it cannot be written.
bool store_in_image_portfolio(const cruiser& original, const std::string& name);

// Where the palette takes dropped layers, in its window's coordinates. Null: it is closed or full.
WindowRecord* image_portfolio_window(Rect* drop_area);

void reload_image_list(); // after the portfolio has changed
