#pragma once

#include <string>
#include <vector>

// What layouts show of the photograph that is painted from: how it looks once it is prepared, the colours that it can
// take, and the buttons beside them. Its numbers they set through the objects of the palettes.

void create_photograph_panel(); // start-up step
void show_photograph();         // after it, or what prepares it, may have changed

// By their number (see underpainting_presets.h); where there are none stands a name that lists pass over.
inline constexpr wchar_t no_colours[] = L"-";
std::vector<std::wstring> photograph_colour_names();
