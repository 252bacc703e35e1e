#include "bristlon/wet/blur.h"

#include <algorithm>
#include <cmath>

namespace bristlon
{

namespace
{

uint8_t mean_121(uint8_t a, uint8_t b, uint8_t c)
{
    return uint8_t((a + 2 * b + c + 2) >> 2);
}

float mean_121(float a, float b, float c)
{
    return (a + 2 * b + c) * 0.25f;
}

uint8_t mixed(uint8_t from, uint8_t to, float weight)
{
    return uint8_t(from + ((int32_t(weight * 65536.0 + 0.5) * (to - from) + 0x8000) >> 16));
}

float mixed(float from, float to, float weight)
{
    return from + weight * (to - from);
}

// How the last rows see below themselves.
enum class Below { LastRow, Themselves };

// Values of one or several lanes a cell.
template <class Value>
struct Block {
    int rows, columns, lanes;
    Value* values;

    int Width() const { return columns * lanes; }
    Value* Row(int row) const { return values + int64_t(row) * Width(); }

    void SmoothDown(const Block& out, int distance, Below below) const
    {
        for (int row = 0; row < rows; ++row) {
            const bool ends = row + distance >= rows;
            const Value* above = Row(std::max(row - distance, 0));
            const Value* here = Row(row);
            const Value* under = !ends ? Row(row + distance) : below == Below::LastRow ? Row(rows - 1) : here;
            Value* to = out.Row(row);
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
            const Value* from = Row(row);
            Value* to = out.Row(row);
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

template <class Value>
void blur(const Block<Value>& image, const Block<Value>& scratch, float radius, Below below_in_last_pass)
{
    const int smaller = std::min(image.rows, image.columns);
    if (!(radius >= 2) || smaller < 2)
        return;
    const float octaves = std::log2(std::min(radius, 32768.0f));
    const int passes = std::min(int(octaves), int(std::log2(smaller * 0.5f)));
    const float rest = std::min(octaves - float(passes), 1.0f);
    for (int i = 0; i < passes; ++i) {
        image.SmoothDown(scratch, 1 << i, Below::LastRow);
        scratch.SmoothAcross(image, 1 << i, [](Value& to, Value smooth) { to = smooth; });
    }
    image.SmoothDown(scratch, 1 << passes, below_in_last_pass);
    scratch.SmoothAcross(image, 1 << passes, [=](Value& to, Value smooth) { to = mixed(to, smooth, rest); });
}

} // namespace

void BlurImage::Blur(float radius)
{
    constexpr int channels = 4;
    const auto bytes = [this](uint32_t* from) {
        return Block<uint8_t>{rows, columns, channels, reinterpret_cast<uint8_t*>(from)};
    };
    blur(bytes(pixels), bytes(scratch), radius, Below::Themselves);
}

void FloatImage::Blur(float radius)
{
    blur(Block<float>{rows, columns, 1, cells}, Block<float>{rows, columns, 1, scratch}, radius, Below::LastRow);
}

} // namespace bristlon
