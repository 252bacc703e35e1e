#pragma once

#include <cstdint>

inline constexpr int16_t cursor_arrow = -1;
inline constexpr int16_t cursor_busy = 4;

// A cursor resource by its id. One in colour gives way to the plain one where there is none, and that to the arrow.
void set_cursor(int16_t id, bool in_colour = false);

// While held, the cursor stays what it is: long work keeps the busy one.
void set_cursor_hold(bool hold);

// Shows that the program works, until the end of the scope.
struct BusyCursor {
    BusyCursor() { set_cursor(cursor_busy); }
    ~BusyCursor() { set_cursor(cursor_arrow); }
    BusyCursor(const BusyCursor&) = delete;
    BusyCursor& operator=(const BusyCursor&) = delete;
};
