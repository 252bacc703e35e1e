#pragma once

#include <functional>
#include <string>
#include <vector>

class MemoryScreen;

// One thing that a painter may do.
struct Deed {
    std::string name;
    std::function<void(MemoryScreen&)> perform;
    std::function<bool()> is_possible = [] { return true; };
    int item = 0; // of the menu that it opens
};

// Each command, tool, palette value and brush category, some keys, menus and places in palettes. The program runs on a
// screen of 1280 x 800.
std::vector<Deed> all_deeds();
