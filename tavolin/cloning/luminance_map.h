#pragma once

#include <cstdint>
#include <optional>
#include <vector>

// How light a picture is at each place, without its small details: what strokes follow that paint it anew.
class LuminanceMap
{
public:
    LuminanceMap(int height, int width) : m_height(height), m_width(width), m_values(size_t(height) * size_t(width)) {}

    int Height() const { return m_height; }
    int Width() const { return m_width; }
    uint8_t* Row(int v) { return &m_values[size_t(v) * size_t(m_width)]; }
    const uint8_t* Row(int v) const { return &m_values[size_t(v) * size_t(m_width)]; }

    // Smooths it with a disc, several times. False: the painter stopped it, and it is of no use.
    bool Smooth(int radius);

    // What changes from a place to those so far to the right and above.
    struct Slope {
        int across = 0, up = 0;

        bool IsSteeperThan(int threshold) const;
    };
    Slope SlopeAt(double h, double v, int distance) const;

private:
    const int m_height, m_width;
    std::vector<uint8_t> m_values;
};
