#pragma once

#include <cstdint>

// Tables between 8-bit colour values and optical density, in units of 3/1024.
struct ColorConverter {
    static void Initialize(); // to be called once, before any use

    static const int16_t* m_atab; // density by colour value, 256 entries
    static const uint8_t* m_dtab; // colour value by density, 10000 entries
};
