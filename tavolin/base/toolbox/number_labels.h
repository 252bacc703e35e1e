#pragma once

#include "platform/toolbox/types.h"

#include <string>

// Short numbers for labels, each with a "%" behind it when `percent` is set.

void format_int_width3(int16_t value, PascalBuffer out, bool percent); // blanks in front up to three characters
void format_int_left(int16_t value, PascalBuffer out, bool percent);
std::string format_real_short(float value, bool percent); // at most two decimals, none from 1000 up

// The user's decimal sign, for what a person reads or types.
char decimal_separator();
void localize_decimal_point(std::string& number);
