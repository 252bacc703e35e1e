#pragma once

#include "tavolin/document/pixels/resampling.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <type_traits>
#include <vector>

// The parts that all filters of the resampling engine share. Rows are unpacked into values that stand channel by
// channel for each pixel.

// Colour channels of 8 or 10 bits.
template <int channels, int bits>
struct PackedFormat {
    using Value = int32_t;
    static constexpr int count = channels;
    static constexpr int most = (1 << bits) - 1;

    static constexpr int Shift(int channel) { return channels == 1 ? 24 : channel * bits; }

    static void Unpack(const uint32_t* row, int width, Value* values)
    {
        for (int x = 0; x < width; ++x)
            for (int channel = 0; channel < count; ++channel)
                values[x * count + channel] = int32_t(row[x] >> Shift(channel) & most);
    }

    static void Pack(const Value* values, int width, uint32_t* row)
    {
        for (int x = 0; x < width; ++x) {
            uint32_t pixel = 0;
            for (int channel = 0; channel < count; ++channel)
                pixel |= uint32_t(values[x * count + channel]) << Shift(channel);
            row[x] = pixel;
        }
    }
};
using ColourFormat = PackedFormat<4, 8>;
using MaskFormat = PackedFormat<1, 8>;
using PackedColourFormat = PackedFormat<3, 10>;

// Opacity, and colours that are weighed by it: clear pixels hold some colour, too, which nobody may see.
struct PaintFormat {
    using Value = int32_t;
    static constexpr int count = 4;
    static constexpr int finer = 4;              // than 8 bits
    static constexpr int most = 2 * 255 * finer; // what swings beyond full does so in all channels

    static void Unpack(const uint32_t* row, int width, Value* values)
    {
        for (int x = 0; x < width; ++x, values += count) {
            const int opacity = 255 - int(row[x] >> 24);
            for (int channel = 0; channel < 3; ++channel)
                values[channel] = (int(row[x] >> 8 * channel & 255) * opacity * finer + 127) / 255;
            values[3] = opacity * finer;
        }
    }

    static void Pack(const Value* values, int width, uint32_t* row)
    {
        for (int x = 0; x < width; ++x, values += count) {
            const int opacity = values[3];
            row[x] = uint32_t(255 - std::min((opacity + finer / 2) / finer, 255)) << 24;
            for (int channel = 0; channel < 3 && opacity >= finer / 2; ++channel)
                row[x] |= uint32_t(std::min((values[channel] * 255 + opacity / 2) / opacity, 255)) << 8 * channel;
        }
    }
};

// One number to a pixel. Sums of many integers need more than 32 bits.
template <class Stored, class Wide>
struct NumberFormat {
    using Value = Wide;
    static constexpr int count = 1;
    static constexpr bool is_integer = std::is_integral_v<Stored>;

    static void Unpack(const uint32_t* row, int width, Value* values)
    {
        for (int x = 0; x < width; ++x)
            values[x] = std::bit_cast<Stored>(row[x]);
    }

    static uint32_t Bits(Value value) { return std::bit_cast<uint32_t>(Stored(value)); }
    static uint32_t Word(double value, const ResampleJob& job)
    {
        return Bits(Value(std::min(std::max(value, job.minimum), job.maximum)));
    }
};
using IntegerFormat = NumberFormat<int32_t, int64_t>;
using FloatFormat = NumberFormat<float, float>;

// Some rows of a result, each made like the others: bands of them can be made at the same time.
struct ResultRows {
    int first, end;
};
using RowSource = std::function<void(int row, uint32_t* pixels)>;
using RowSink = std::function<bool(int row, const uint32_t* pixels)>; // false stops the run

// Takes the source's rows one after the other, from one of them on; behind the last one it stays there.
template <class Format>
class SourceRows
{
public:
    using Value = typename Format::Value;

    SourceRows(const ResampleJob& job, const RowSource& read, int first = 0)
        : m_read(read),
          m_height(job.source_height),
          m_taken(std::min(first, m_height - 1)),
          m_row(job.source_width),
          m_values(job.source_width * Format::count)
    {
    }

    const Value* Next()
    {
        if (m_taken < m_height) {
            m_read(m_taken, m_row.data());
            Format::Unpack(m_row.data(), int(m_row.size()), m_values.data());
            ++m_taken;
        }
        return m_values.data();
    }

    int Taken() const { return m_taken; }
    bool AtLast() const { return m_taken == m_height; }

private:
    const RowSource& m_read;
    const int m_height;
    int m_taken;
    std::vector<uint32_t> m_row;
    std::vector<Value> m_values;
};

// Hands the finished rows on, and hears whether to go on.
class DestinationRows
{
public:
    DestinationRows(const ResampleJob& job, const RowSink& write, int first = 0);

    uint32_t* Row() { return m_row.data(); }
    ResampleResult Put(); // Done: go on

private:
    const RowSink& m_write;
    const bool m_cancellable;
    int m_next;
    std::vector<uint32_t> m_row;
};

// Where the middles of the result's pixels fall on the source, 16.16, counted from the middle of its first pixel: both
// cover the same length, so the outermost ones lie beyond the source's when it is enlarged.
int64_t step_between(int source, int destination);
constexpr int64_t first_place(int64_t step)
{
    return (step - 0x10000) / 2;
}

// One function for each filter, over all formats. Numbers are made in one band only: their positions add up.
using RowFilter = ResampleResult(const ResampleJob& job, const ResultRows& band, const RowSource& read,
                                 const RowSink& write);
RowFilter shrink_rows, cubic_rows, linear_rows;
