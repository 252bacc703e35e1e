#pragma once

#include <cstdint>

inline constexpr int16_t cursor_under_ghost = 155; // an empty one

// The cursor of brushes, as the painter prefers it.
void set_brush_cursor();
int16_t& brush_cursor_preference(); // 0 to 8
