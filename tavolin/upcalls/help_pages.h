#pragma once

#include <cstdint>

// Pages about the program, in the user's browser. The numbers are those of their names in string list 601.
enum class HelpPage : int16_t { Topics = 1, Support = 2, ColorTutor = 4, WhatsNew = 5, GettingStarted = 12 };
void show_help_page(HelpPage page);
