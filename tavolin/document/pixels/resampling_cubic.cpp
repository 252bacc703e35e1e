#include "platform/drawing/vectors.h"
#include "tavolin/document/pixels/resampling_rows.h"

#include <array>
#include <cmath>

// Interpolation between four pixels.

namespace
{

// The four interpolated source rows around an output row. The edge rows repeat.
template <class Format, class Filter>
class RowWindow
{
public:
    using Value = typename Format::Value;

    // For the rows from `first` on.
    RowWindow(const ResampleJob& job, const RowSource& read, Filter filter, int first = 0)
        : m_taken(std::max(first - 1, 0)), m_source(job, read, m_taken), m_filter(std::move(filter))
    {
        for (std::vector<Value>& row : m_rows)
            row.resize(job.width * Format::count);
    }

    // Until the row two below `row` has been taken.
    void MoveTo(int row)
    {
        for (; m_taken <= row + 2; ++m_taken) {
            std::rotate(m_rows.begin(), m_rows.begin() + 1, m_rows.end());
            m_filter(m_source.Next(), m_rows[3].data());
            if (m_taken == 0)
                m_rows[1] = m_rows[2] = m_rows[3];
        }
    }

    const Value* operator[](int index) const { return m_rows[index].data(); }

private:
    int m_taken;
    SourceRows<Format> m_source;
    Filter m_filter;
    std::array<std::vector<Value>, 4> m_rows;
};

// Row values are 32 times as large as channels.
template <class Format>
void cubic_row(const int32_t* source, const ResampleJob& job, int64_t step, int32_t* out)
{
    constexpr int count = Format::count;
    const int last = job.source_width - 1;
    int64_t position = first_place(step);
    for (int x = 0; x < job.width; ++x, position += step, out += count) {
        const int n = int(position >> 16);
        const FixedCubicWeight& weight = cubic_weights_fixed()[position >> 8 & 0xFF];
        const int32_t* taps[4];
        for (int tap = 0; tap < 4; ++tap)
            taps[tap] = source + std::clamp(n + tap - 1, 0, last) * count;
        for (int i = 0; i < count; ++i)
            out[i] =
                (weight[0] * taps[0][i] + weight[1] * taps[1][i] + weight[2] * taps[2][i] + weight[3] * taps[3][i]) >>
                8;
    }
}

// Weights have 14 bits and values less than 17, so 32 are enough for the sum.
[[FOR_WIDE_VECTORS]] void mix_rows(const FixedCubicWeight& weights, const int32_t* const* rows, int count, int32_t most,
                                   int32_t* out)
{
    const int32_t w0 = weights[0], w1 = weights[1], w2 = weights[2], w3 = weights[3];
    const int32_t *const r0 = rows[0], *const r1 = rows[1], *const r2 = rows[2], *const r3 = rows[3];
    for (int i = 0; i < count; ++i) {
        const int32_t sum = (w0 * r0[i] + w1 * r1[i] + w2 * r2[i] + w3 * r3[i] + 0x20000) >> 18;
        out[i] = std::min(std::max(sum, 0), most);
    }
}

template <class Format>
ResampleResult cubic_packed(const ResampleJob& job, const ResultRows& band, const RowSource& read, const RowSink& write)
{
    const int64_t across = step_between(job.source_width, job.width),
                  down = step_between(job.source_height, job.height);
    const auto filter = [&job, across](const int32_t* source, int32_t* out) {
        cubic_row<Format>(source, job, across, out);
    };
    int64_t position = first_place(down) + down * band.first;
    RowWindow<Format, decltype(filter)> rows(job, read, filter, int(position >> 16));
    DestinationRows destination(job, write, band.first);
    std::vector<int32_t> values(job.width * Format::count);
    for (int v = band.first; v < band.end; ++v, position += down) {
        rows.MoveTo(int(position >> 16));
        const int32_t* const around[] = {rows[0], rows[1], rows[2], rows[3]};
        mix_rows(cubic_weights_fixed()[(position & 0xFFFF) >> 8], around, int(values.size()), Format::most,
                 values.data());
        Format::Pack(values.data(), job.width, destination.Row());
        if (const ResampleResult result = destination.Put(); result != ResampleResult::Done)
            return result;
    }
    return ResampleResult::Done;
}

// Where a number's four neighbours begin, and their weights. Integers take both from 16.16 positions.
struct NumberPosition {
    int first;
    std::array<double, 4> weights;
};

template <class Format>
class NumberPositions
{
public:
    NumberPositions(int source, int destination)
        : m_fixed_step(step_between(source, destination)),
          m_step(double(source) / destination),
          m_fixed(first_place(m_fixed_step)),
          m_position((m_step - 1) / 2)
    {
    }

    NumberPosition Next()
    {
        NumberPosition at;
        if (Format::is_integer) {
            at.first = int(m_fixed >> 16);
            for (int tap = 0; tap < 4; ++tap)
                at.weights[tap] = cubic_weights_fixed()[m_fixed >> 8 & 0xFF][tap] / 8192.0;
        } else {
            at.first = int(std::floor(m_position));
            const auto phase = size_t((m_position - at.first) * 4096);
            std::ranges::copy(cubic_weights()[phase], at.weights.begin());
        }
        m_fixed += m_fixed_step;
        m_position += m_step;
        return at;
    }

private:
    const int64_t m_fixed_step;
    const double m_step;
    int64_t m_fixed;
    double m_position;
};

template <class Format>
ResampleResult cubic_numbers(const ResampleJob& job, const RowSource& read, const RowSink& write)
{
    using Value = typename Format::Value;
    const auto filter = [&job](const Value* source, Value* out) {
        NumberPositions<Format> across(job.source_width, job.width);
        for (int x = 0; x < job.width; ++x) {
            const NumberPosition at = across.Next();
            double sum = 0;
            for (int tap = 0; tap < 4; ++tap)
                sum += at.weights[tap] * double(source[std::clamp(at.first + tap - 1, 0, job.source_width - 1)]);
            out[x] = Value(sum);
        }
    };
    RowWindow<Format, decltype(filter)> rows(job, read, filter);
    DestinationRows destination(job, write);
    NumberPositions<Format> down(job.source_height, job.height);
    for (int v = 0; v < job.height; ++v) {
        const NumberPosition at = down.Next();
        rows.MoveTo(at.first);
        for (int x = 0; x < job.width; ++x) {
            double sum = 0;
            for (int tap = 0; tap < 4; ++tap)
                sum += at.weights[tap] * double(rows[tap][x]);
            destination.Row()[x] = Format::Word(sum, job);
        }
        if (const ResampleResult result = destination.Put(); result != ResampleResult::Done)
            return result;
    }
    return ResampleResult::Done;
}

} // namespace

ResampleResult cubic_rows(const ResampleJob& job, const ResultRows& band, const RowSource& read, const RowSink& write)
{
    switch (job.format) {
    case RowFormat::Integers:
        return cubic_numbers<IntegerFormat>(job, read, write);
    case RowFormat::Floats:
        return cubic_numbers<FloatFormat>(job, read, write);
    case RowFormat::Mask:
        return cubic_packed<MaskFormat>(job, band, read, write);
    case RowFormat::PackedColour:
        return cubic_packed<PackedColourFormat>(job, band, read, write);
    case RowFormat::Paint:
        return cubic_packed<PaintFormat>(job, band, read, write);
    default:
        return cubic_packed<ColourFormat>(job, band, read, write);
    }
}
