#pragma once

#include "platform/windows/handles.h"

#include <cstdint>
#include <vector>

// The shape under the pointer.
class NativeCursor
{
public:
    int32_t width = 0;
    int32_t height = 0;
    POINT hot_spot{};
    std::vector<uint32_t> pixels; // premultiplied 0xAARRGGBB, width × height
};
