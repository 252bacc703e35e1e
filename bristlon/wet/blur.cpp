#include "bristlon/wet/blur.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace bristlon
{

namespace
{

float mean_121(float a, float b, float c)
{
    return (a + 2 * b + c) * 0.25f;
}

float mixed(float from, float to, float weight)
{
    return from + weight * (to - from);
}

// How the last rows see below themselves.
enum class Below { LastRow, Themselves };

// Values of one or several lanes a cell.
struct Block {
    int rows, columns, lanes;
    float* values;

    int Width() const { return columns * lanes; }
    float* Row(int row) const { return values + int64_t(row) * Width(); }

    void SmoothDown(const Block& out, int distance, Below below) const
    {
        for (int row = 0; row < rows; ++row) {
            const bool ends = row + distance >= rows;
            const float* above = Row(std::max(row - distance, 0));
            const float* here = Row(row);
            const float* under = !ends ? Row(row + distance) : below == Below::LastRow ? Row(rows - 1) : here;
            float* to = out.Row(row);
            for (int i = 0; i < Width(); ++i)
                to[i] = mean_121(above[i], here[i], under[i]);
        }
    }

    // Hands `store` the smoothed value for each of `out`'s.
    template <class Store>
    void SmoothAcross(const Block& out, int distance, const Store& store) const
    {
        const int reach = distance * lanes, last = Width() - lanes;
        for (int row = 0; row < rows; ++row) {
            const float* from = Row(row);
            float* to = out.Row(row);
            const int inside = std::max(Width() - reach, reach);
            int i = 0;
            for (; i < std::min(reach, Width()); ++i)
                store(to[i], mean_121(from[i % lanes], from[i], from[std::min(i + reach, last + i % lanes)]));
            for (; i < std::min(inside, Width()); ++i)
                store(to[i], mean_121(from[i - reach], from[i], from[i + reach]));
            for (; i < Width(); ++i)
                store(to[i], mean_121(from[i - reach], from[i], from[last + i % lanes]));
        }
    }
};

void blur(const Block& image, float radius, Below below_in_last_pass)
{
    const int smaller = std::min(image.rows, image.columns);
    if (!(radius >= 2) || smaller < 2)
        return;
    std::vector<float> cells(size_t(image.rows) * size_t(image.Width()));
    const Block scratch = {image.rows, image.columns, image.lanes, cells.data()};
    const float octaves = std::log2(std::min(radius, 32768.0f));
    const int passes = std::min(int(octaves), int(std::log2(smaller * 0.5f)));
    const float rest = std::min(octaves - float(passes), 1.0f);
    for (int i = 0; i < passes; ++i) {
        image.SmoothDown(scratch, 1 << i, Below::LastRow);
        scratch.SmoothAcross(image, 1 << i, [](float& to, float smooth) { to = smooth; });
    }
    image.SmoothDown(scratch, 1 << passes, below_in_last_pass);
    scratch.SmoothAcross(image, 1 << passes, [=](float& to, float smooth) { to = mixed(to, smooth, rest); });
}

} // namespace

void BlurImage::Blur(float radius)
{
    constexpr int lanes = 4, opacity = 3; // after the three colours, each times the opacity
    std::vector<float> paint(size_t(rows) * size_t(columns) * lanes);
    for (size_t i = 0; i < paint.size(); i += lanes) {
        const uint32_t pixel = pixels[i / lanes];
        paint[i + opacity] = float(255 - (pixel >> 24));
        for (size_t lane = 0; lane < opacity; ++lane)
            paint[i + lane] = float(pixel >> 8 * lane & 0xFF) * paint[i + opacity];
    }
    blur({rows, columns, lanes, paint.data()}, radius, Below::Themselves);
    for (size_t i = 0; i < paint.size(); i += lanes) {
        const float covered = paint[i + opacity];
        uint32_t pixel = uint32_t(255.5f - covered) << 24;
        for (size_t lane = 0; lane < opacity && covered > 0; ++lane)
            pixel |= uint32_t(paint[i + lane] / covered + 0.5f) << 8 * lane;
        pixels[i / lanes] = pixel;
    }
}

void FloatImage::Blur(float radius)
{
    blur({rows, columns, 1, cells}, radius, Below::LastRow);
}

} // namespace bristlon
