#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>

// What a double click on a tool does, such as showing its options.
void tool_double_click(int16_t button); // of the toolbox, from 0
void tool_double_click_by_name(ConstPascal name);
