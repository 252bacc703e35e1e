#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>
#include <memory>
#include <span>

// One byte for each pixel of a rectangle, row by row.
struct ByteArea {
    Rect bounds = {};
    size_t count = 0;
    std::unique_ptr<uint8_t[]> values;

    explicit ByteArea(const Rect& area); // for who sets all values
    ByteArea(const Rect& area, uint8_t value);
    uint8_t* Row(int v);
    std::span<uint8_t> All() { return {values.get(), count}; }
};

// The pixels that change when `area` is softened by a 16.16 radius.
Rect box_blur_reach(const Rect& area, Fixed radius);

// Softens what lies in and around `area`. Beyond the bounds everything is like the edge.
void box_blur(ByteArea& pixels, const Rect& area, Fixed radius);

// The mean of `width` numbers around each place of a row where so many lie within it; other places stay as they are.
void box_filter_row(int width, std::span<const int32_t> source, std::span<int32_t> destination);
