#pragma once

#include <cstdint>

// While the preview of printed colours is on: a colour 0x00RRGGBB as it would be printed.
void cmyk_preview_color(uint32_t* colour);
