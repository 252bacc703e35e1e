#include "tavolin/document/pixels/resampling_rows.h"

#include <algorithm>

// Interpolation between two pixels. Beyond the outermost ones these repeat.

namespace
{

// The two source rows around an output row; the last one repeats.
template <class Format>
class RowPair
{
public:
    using Value = typename Format::Value;

    RowPair(const ResampleJob& job, const RowSource& read, int first = 0)
        : m_last_row(job.source_height - 1),
          m_row(std::min(first, m_last_row)),
          m_source(job, read, m_row),
          m_above(job.source_width * Format::count),
          m_below(m_above)
    {
        Take(m_above);
        m_below = m_above;
        if (m_row < m_last_row)
            Take(m_below);
    }

    void MoveTo(int row)
    {
        for (; m_row < std::min(row, m_last_row); ++m_row) {
            m_above.swap(m_below);
            if (m_source.AtLast())
                m_below = m_above;
            else
                Take(m_below);
        }
    }

    const Value* Above() const { return m_above.data(); }
    const Value* Below() const { return m_below.data(); }

private:
    void Take(std::vector<Value>& row) { std::copy_n(m_source.Next(), row.size(), row.data()); }

    const int m_last_row;
    int m_row; // the number of the one above
    SourceRows<Format> m_source;
    std::vector<Value> m_above, m_below;
};

int64_t place_within(int64_t place, int count)
{
    return std::clamp<int64_t>(place, 0, int64_t(count - 1) << 16);
}

template <class Format>
ResampleResult linear_packed(const ResampleJob& job, const ResultRows& band, const RowSource& read,
                             const RowSink& write)
{
    constexpr int count = Format::count;
    const int64_t across = step_between(job.source_width, job.width),
                  down = step_between(job.source_height, job.height);
    const auto mixed = [](int32_t a, int32_t b, int64_t fraction) { return a + int32_t((b - a) * fraction >> 16); };
    int64_t next_y = first_place(down) + down * band.first;
    RowPair<Format> rows(job, read, int(place_within(next_y, job.source_height) >> 16));
    DestinationRows destination(job, write, band.first);
    std::vector<int32_t> values(job.width * count);
    for (int v = band.first; v < band.end; ++v, next_y += down) {
        const int64_t y = place_within(next_y, job.source_height);
        rows.MoveTo(int(y >> 16));
        int64_t next_x = first_place(across);
        for (int h = 0; h < job.width; ++h, next_x += across) {
            const int64_t x = place_within(next_x, job.source_width);
            const int left = int(x >> 16) * count;
            const int right = std::min(int(x >> 16) + 1, job.source_width - 1) * count;
            for (int i = 0; i < count; ++i) {
                const int32_t above = mixed(rows.Above()[left + i], rows.Above()[right + i], x & 0xFFFF);
                const int32_t below = mixed(rows.Below()[left + i], rows.Below()[right + i], x & 0xFFFF);
                values[h * count + i] = mixed(above, below, y & 0xFFFF);
            }
        }
        Format::Pack(values.data(), job.width, destination.Row());
        if (const ResampleResult result = destination.Put(); result != ResampleResult::Done)
            return result;
    }
    return ResampleResult::Done;
}

// A place between two numbers. Integers count fractions in 1/65535.
template <class Format>
class NumberPositions
{
public:
    NumberPositions(int source, int destination)
        : m_count(source),
          m_fixed_step(step_between(source, destination)),
          m_step(double(source) / destination),
          m_fixed(first_place(m_fixed_step)),
          m_position((m_step - 1) / 2)
    {
    }

    int First() const { return int(Format::is_integer ? Fixed() >> 16 : int64_t(Position())); }
    double Fraction() const { return Format::is_integer ? (Fixed() & 0xFFFF) / 65535.0 : Position() - First(); }
    void Advance()
    {
        m_fixed += m_fixed_step;
        m_position += m_step;
    }

private:
    int64_t Fixed() const { return place_within(m_fixed, m_count); }
    double Position() const { return std::clamp(m_position, 0.0, double(m_count - 1)); }

    const int m_count;
    const int64_t m_fixed_step;
    const double m_step;
    int64_t m_fixed;
    double m_position;
};

template <class Format>
ResampleResult linear_numbers(const ResampleJob& job, const RowSource& read, const RowSink& write)
{
    using Value = typename Format::Value;
    const auto mixed = [](Value a, Value b, double fraction) { return Value(double(a) + double(b - a) * fraction); };
    RowPair<Format> rows(job, read);
    DestinationRows destination(job, write);
    NumberPositions<Format> y(job.source_height, job.height);
    for (int v = 0; v < job.height; ++v, y.Advance()) {
        rows.MoveTo(y.First());
        NumberPositions<Format> x(job.source_width, job.width);
        for (int h = 0; h < job.width; ++h, x.Advance()) {
            const int left = x.First(), right = std::min(left + 1, job.source_width - 1);
            const Value above = mixed(rows.Above()[left], rows.Above()[right], x.Fraction());
            const Value below = mixed(rows.Below()[left], rows.Below()[right], x.Fraction());
            destination.Row()[h] = Format::Bits(mixed(above, below, y.Fraction()));
        }
        if (const ResampleResult result = destination.Put(); result != ResampleResult::Done)
            return result;
    }
    return ResampleResult::Done;
}

} // namespace

ResampleResult linear_rows(const ResampleJob& job, const ResultRows& band, const RowSource& read, const RowSink& write)
{
    switch (job.format) {
    case RowFormat::Integers:
        return linear_numbers<IntegerFormat>(job, read, write);
    case RowFormat::Floats:
        return linear_numbers<FloatFormat>(job, read, write);
    case RowFormat::Mask:
        return linear_packed<MaskFormat>(job, band, read, write);
    case RowFormat::PackedColour:
        return linear_packed<PackedColourFormat>(job, band, read, write);
    case RowFormat::Paint:
        return linear_packed<PaintFormat>(job, band, read, write);
    default:
        return linear_packed<ColourFormat>(job, band, read, write);
    }
}
