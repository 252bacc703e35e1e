#pragma once

#include "platform/toolbox/types.h"

#include <string>

// Where a brush file could not be read.
struct BrushFilePlace {
    std::wstring file;
    int line = 0;
    int column = 0;
};

// Says what is wrong: item `what` of a list of messages, whose first item names the place; 0 stands for broken XML,
// with the parser's own code.
void show_brush_file_error(const BrushFilePlace& place, int16_t list, int16_t what, int xml_error);
