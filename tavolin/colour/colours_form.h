#pragma once

#include <cstdint>

// What the Colors palette shows; it may leave out one of its halves to save room. Kept from one session to the next.
enum class ColoursForm : int16_t { Whole = 1, WithoutNumbers = 7, WithoutWheel = 8 };

ColoursForm colours_form();
bool wheel_tells_numbers(); // while the mouse rests on it

// --- The palette's menu
void toggle_color_wheel();
void toggle_color_info();
void toggle_wheel_tooltips();
void standard_colors_command();
void small_colors_command();

// The numbers as a palette of their own, which they are not: their half comes with the whole palette.
bool color_info_is_shown();
void switch_color_info();
