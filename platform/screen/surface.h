#pragma once

#include <cstddef>
#include <cstdint>

// A view of pixels in memory, shared by drawing, windows and the screen: premultiplied 0xAARRGGBB.
// Whether the top byte counts is for the user of the surface to know: only layered windows use it.
struct Surface {
    int32_t width = 0;
    int32_t height = 0;
    int32_t stride = 0; // pixels from one row to the next
    uint32_t* pixels = nullptr;

    uint32_t* row(int32_t y) const { return pixels + ptrdiff_t(y) * stride; }
};
