#pragma once

#include <cstdint>

inline constexpr int16_t cursor_arrow = -1;
inline constexpr int16_t cursor_busy = 4;

// A cursor resource by its id.
void set_cursor(int16_t id, bool in_colour = false);

// Shows that the program works, until the end of the scope.
struct busy_cursor {
    busy_cursor() { set_cursor(cursor_busy); }
    ~busy_cursor() { set_cursor(cursor_arrow); }
    busy_cursor(const busy_cursor&) = delete;
    busy_cursor& operator=(const busy_cursor&) = delete;
};
