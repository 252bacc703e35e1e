#include "tavolin/document/pixels/resampling_rows.h"

#include <algorithm>

// Interpolation between two pixels. The first and the last pixel of either side fall on each other.

namespace
{

// The two source rows around an output row; the last one repeats.
template <class Format>
class RowPair
{
public:
    using Value = typename Format::Value;

    RowPair(const resample_job& job, const RowSource& read, int first = 0)
        : last_row_(job.source_height - 1),
          row_(std::min(first, last_row_)),
          source_(job, read, row_),
          above_(job.source_width * Format::count),
          below_(above_)
    {
        Take(above_);
        below_ = above_;
        if (row_ < last_row_)
            Take(below_);
    }

    void MoveTo(int row)
    {
        for (; row_ < std::min(row, last_row_); ++row_) {
            above_.swap(below_);
            if (source_.AtLast())
                below_ = above_;
            else
                Take(below_);
        }
    }

    const Value* Above() const { return above_.data(); }
    const Value* Below() const { return below_.data(); }

private:
    void Take(std::vector<Value>& row) { std::copy_n(source_.Next(), row.size(), row.data()); }

    const int last_row_;
    int row_; // the number of the one above
    SourceRows<Format> source_;
    std::vector<Value> above_, below_;
};

template <class Format>
ResampleResult linear_packed(const resample_job& job, const RowBand& band, const RowSource& read, const RowSink& write)
{
    constexpr int count = Format::count;
    const int64_t across = step_between(job.source_width, job.width),
                  down = step_between(job.source_height, job.height);
    const auto mixed = [](int32_t a, int32_t b, int64_t fraction) { return a + int32_t((b - a) * fraction >> 16); };
    int64_t y = down * band.first;
    RowPair<Format> rows(job, read, int(y >> 16));
    DestinationRows destination(job, write, band.first);
    std::vector<int32_t> values(job.width * count);
    for (int v = band.first; v < band.end; ++v, y += down) {
        rows.MoveTo(int(y >> 16));
        int64_t x = 0;
        for (int h = 0; h < job.width; ++h, x += across) {
            const int left = std::min(int(x >> 16), job.source_width - 1) * count;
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
        : last_(source - 1),
          fixed_step_(step_between(source, destination)),
          step_(destination > 1 ? float(source - 1) / float(destination - 1) : 0)
    {
    }

    int First() const { return std::min(int(Format::is_integer ? fixed_ >> 16 : int64_t(position_)), last_); }
    double Fraction() const
    {
        return Format::is_integer ? (fixed_ & 0xFFFF) / 65535.0 : std::min(position_, float(last_)) - float(First());
    }
    void Advance()
    {
        fixed_ += fixed_step_;
        position_ += step_;
    }

private:
    const int last_;
    const int64_t fixed_step_;
    const float step_;
    int64_t fixed_ = 0;
    float position_ = 0;
};

template <class Format>
ResampleResult linear_numbers(const resample_job& job, const RowSource& read, const RowSink& write)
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

ResampleResult linear_rows(const resample_job& job, const RowBand& band, const RowSource& read, const RowSink& write)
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
