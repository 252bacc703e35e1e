#pragma once

#include <cstdint>
#include <string>

// How the selected colour is told in numbers.
enum class ColourReadout : int16_t { HueSaturationValue = 0, Decimal = 1, Hexadecimal = 2 };

ColourReadout color_readout_mode();
void display_as_hsv_command(uint16_t modifiers); // hue and value, or red, green and blue; with Shift hexadecimal
void toggle_color_slider_mode();                 // the same without hexadecimal digits

// The three numbers, from 0; without their labels.
std::wstring color_readout_text(int which);
std::wstring color_readout_label(int which);

std::wstring hexadecimal_color(uint32_t rgb); // "FF 80 00"
