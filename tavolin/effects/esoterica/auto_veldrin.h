#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>
#include <vector>

// Menu command: paints the clone source anew with the current brush, whose dabs turn along its contours.
void auto_veldrin_command();

// How bright a picture is, without its details; row by row.
class SmoothBrightness
{
public:
    SmoothBrightness(int width, int height, std::vector<uint8_t> values);

    int At(int x, int y) const; // beyond an edge: its nearest value

    // Along the contour at a place, from 0 to 0x10000 for a half turn each way; 0 where there is none near.
    Fixed ContourAt(int x, int y) const;

private:
    void Blur();

    const int m_width, m_height;
    std::vector<uint8_t> m_values;
};
