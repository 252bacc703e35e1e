#pragma once

#include <cstdint>

// While the preview of printed colours is on: a colour 0x00RRGGBB as it would be printed.
void cmyk_preview_color(uint32_t* colour);

// The current document shows how it would look when it is printed, or no longer.
void toggle_color_proofing();
