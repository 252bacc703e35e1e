#include "tavolin/effects/colour_statistics.h"

#include "bristlon/shared/pixels.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/rects.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace
{

// Within the range of a television signal.
struct SignalColour {
    int brightness, blue, red;
};

SignalColour signal_of(uint32_t pixel)
{
    const double r = red_of(pixel) / 255.0, g = green_of(pixel) / 255.0, b = blue_of(pixel) / 255.0;
    return {16 + int(219 * (0.299 * r + 0.5876 * g + 0.114 * b) + 0.5),
            128 + int(224 * (0.5 * b - (0.169 * r + 0.331 * g)) + 0.5),
            128 + int(224 * (0.5 * r - 0.419 * g - 0.081 * b) + 0.5)};
}

uint32_t channel(double level)
{
    return uint32_t(std::clamp(int(255 * level + 0.5), 0, 255));
}

uint32_t colour_of(const SignalColour& signal)
{
    const double y = (signal.brightness - 16) / 219.0 * 0.9994;
    const double b = (signal.blue - 128) / 224.0, r = (signal.red - 128) / 224.0;
    return channel(y - 0.0007 * b + 1.4021 * r) << 16 | channel(y - 0.3435 * b - 0.7137 * r) << 8 |
           channel(y + 1.7724 * b + 0.0014 * r);
}

struct Sums {
    int64_t sum = 0, squares = 0;

    void Add(int value, int weight)
    {
        sum += value * weight;
        squares += int64_t(value) * value * weight;
    }
    ChannelStatistics Of(int64_t weights) const
    {
        const double mean = double(sum) / double(weights);
        return {mean, std::sqrt(std::max(0.0, double(squares) / double(weights) - mean * mean))};
    }
};

} // namespace

ColourStatistics measure_colours(const Rect& area, const ReadRow& read)
{
    if (is_empty_rect(area))
        return {};
    Sums brightness, blue, red;
    int64_t weights = 0;
    std::vector<uint32_t> row(size_t(rect_width(area)));
    for (int v = area.top; v < area.bottom; ++v) {
        read(v, area.left, row);
        for (const uint32_t pixel : row) {
            const int opacity = 255 - int(pixel >> 24);
            weights += opacity;
            const SignalColour signal = signal_of(pixel);
            brightness.Add(signal.brightness, opacity);
            blue.Add(signal.blue, opacity);
            red.Add(signal.red, opacity);
        }
    }
    if (weights == 0)
        return {};
    return {brightness.Of(weights), blue.Of(weights), red.Of(weights)};
}

ColourStatistics measure_document(canvas& document)
{
    return measure_colours(document.Whole(), [&document](int v, int h, std::span<uint32_t> pixels) {
        composite_row(&document, v, h, int(pixels.size()), pixels.data());
        set_transparency_bytes(pixels.data(), 0, int(pixels.size()));
    });
}

ColourTransfer::ColourTransfer(const ColourStatistics& from, const ColourStatistics& to)
    : m_brightness(Moved(from.brightness, to.brightness)),
      m_blue(Moved(from.blue, to.blue)),
      m_red(Moved(from.red, to.red))
{
}

ColourTransfer::Table ColourTransfer::Moved(const ChannelStatistics& from, const ChannelStatistics& to)
{
    constexpr double least_deviation = 0.00001;
    const double scale = to.deviation / (from.deviation < least_deviation ? 1 : from.deviation);
    Table table;
    for (int value = 0; value < 256; ++value)
        table[size_t(value)] = uint8_t(std::clamp((value - from.mean) * scale + to.mean + 0.5, 0.0, 255.0));
    return table;
}

uint32_t ColourTransfer::Of(uint32_t pixel) const
{
    const SignalColour signal = signal_of(pixel);
    return (pixel & 0xFF000000) |
           colour_of({m_brightness[size_t(signal.brightness)], m_blue[size_t(signal.blue)], m_red[size_t(signal.red)]});
}
