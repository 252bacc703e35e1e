#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <span>

struct Rect;
struct canvas;

// What the colours of a picture are like on the whole: mean and deviation of its brightness and of the blue and the red
// difference from it. Another picture can be moved towards that.

struct ChannelStatistics {
    double mean = 0, deviation = 0;
};

struct ColourStatistics {
    ChannelStatistics brightness, blue, red;
};

// `read` gives pixels 0xTTRRGGBB of a row, on the calling thread. The more opaque one is, the more it counts.
using ReadRow = std::function<void(int v, int h, std::span<uint32_t> pixels)>;
ColourStatistics measure_colours(const Rect& area, const ReadRow& read);
ColourStatistics measure_document(canvas& document); // as it looks

// Moves pixels so that a picture with the first statistics gets the second ones.
class ColourTransfer
{
public:
    ColourTransfer(const ColourStatistics& from, const ColourStatistics& to);
    uint32_t Of(uint32_t pixel) const; // keeps the top byte

private:
    using Table = std::array<uint8_t, 256>;
    static Table Moved(const ChannelStatistics& from, const ChannelStatistics& to);

    const Table m_brightness, m_blue, m_red;
};
