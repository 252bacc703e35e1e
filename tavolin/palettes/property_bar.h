#pragma once

#include <cstdint>

// The sections of the property bar, which follow the current tool. Answers the one shown before.
int16_t show_property_section(int16_t section);

// The eraser tells which of its two brushes it uses now.
void show_eraser_mode(bool hard);
