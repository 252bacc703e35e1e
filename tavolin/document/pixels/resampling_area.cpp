#include "tavolin/document/pixels/resampling_rows.h"

#include "platform/drawing/vectors.h"
#include "platform/toolbox/fixed.h"

#include <type_traits>

// Reductions: every source pixel counts by the part of it that an output pixel covers.

namespace
{

// How one direction is covered: steps of 16.16, and the share of an output pixel that a source pixel is, in 16 bits.
struct Coverage {
    Coverage(int source, int destination)
        : step(FixRatio(int16_t(source), int16_t(destination))),
          share(FixRatio(int16_t(destination), int16_t(source)) & 0xFFFF)
    {
    }
    const int64_t step;
    const int64_t share;
};

// Colours of 10 bits are weighed by 12 bits, all others by 16.
template <class Format>
struct Weights {
    static constexpr bool fine = !std::is_same_v<Format, PackedColourFormat>;
    static constexpr int shift = fine ? 0 : 4;
    static constexpr int bits = 16 - shift;
    static constexpr int64_t whole = int64_t(1) << bits;
    static constexpr int64_t half = whole / 2;

    static int64_t First(int64_t start) { return whole - 1 - ((start & 0xFFFF) >> shift); }
    static int64_t Last(int64_t end) { return (end & 0xFFFF) >> shift; }
    template <class Sum>
    static int32_t Share(Sum sum, int64_t share)
    {
        return int32_t((Sum(share >> shift) * ((sum + Sum(half)) >> bits) + Sum(half)) >> bits);
    }

    // What of a row belongs to the output row that ends at `position`.
    static int32_t Part(int32_t value, int64_t position)
    {
        const int32_t covered = int32_t(position & 0xFFFF);
        return fine ? value * covered >> 16 : value * covered / 65535;
    }
};

// A `Sum` holds what an output pixel takes of a row.
template <class Format, class Sum>
[[FOR_WIDE_VECTORS]] void reduce_row(const int32_t* source, const ResampleJob& job, const Coverage& across,
                                     int32_t* out)
{
    constexpr int count = Format::count;
    using Weight = Weights<Format>;
    if (job.width == job.source_width) {
        std::copy_n(source, job.width * count, out);
        return;
    }
    const int last = job.source_width - 1;
    int64_t start = 0;
    for (int x = 0; x < job.width; ++x, out += count) {
        const int64_t end = start + across.step;
        const int first = int(start >> 16), behind = int(end >> 16);
        const int32_t* pixel = source + first * count;
        if (behind == first) {
            std::copy_n(pixel, count, out);
            start = end;
            continue;
        }
        Sum sums[count];
        const Sum first_weight = Sum(Weight::First(start)), last_weight = Sum(Weight::Last(end));
        const int32_t* last_pixel = source + std::min(behind, last) * count;
        for (int i = 0; i < count; ++i)
            sums[i] = pixel[i] * first_weight + last_pixel[i] * last_weight;
        for (pixel += count; pixel < source + behind * count; pixel += count)
            for (int i = 0; i < count; ++i)
                sums[i] += pixel[i] * Sum(Weight::whole);
        for (int i = 0; i < count; ++i)
            out[i] = Weight::Share(sums[i], across.share);
        start = end;
    }
}

// An output row ends within a source row, whose other part is left for the next one.
template <class Format>
[[FOR_WIDE_VECTORS]] void finish_row(int64_t end, const Coverage& down, int count, int32_t* __restrict sum,
                                     int32_t* __restrict source)
{
    const int32_t share = int32_t(down.share);
    for (int i = 0; i < count; ++i) {
        const int32_t part = Weights<Format>::Part(source[i], end);
        source[i] -= part;
        sum[i] = std::min(((sum[i] + part) * share + 0x8000) >> 16, Format::most);
    }
}

template <class Format>
ResampleResult shrink_packed(const ResampleJob& job, const ResultRows& band, const RowSource& read,
                             const RowSink& write)
{
    const Coverage across(job.source_width, job.width), down(job.source_height, job.height);
    int64_t position = down.step * band.first;
    int taken = int(position >> 16);
    SourceRows<Format> source(job, read, taken);
    DestinationRows destination(job, write, band.first);
    const int values = job.width * Format::count;
    std::vector<int32_t> sum(values), current(values);
    const bool short_sums = across.step < INT32_MAX / Format::most - 0x10000;
    const auto take_row = [&] {
        if (short_sums)
            reduce_row<Format, int32_t>(source.Next(), job, across, current.data());
        else
            reduce_row<Format, int64_t>(source.Next(), job, across, current.data());
    };

    take_row();
    if (band.first > 0) // the row before has had its part
        for (int32_t& value : current)
            value -= Weights<Format>::Part(value, position);
    for (int v = band.first; v < band.end; ++v) {
        // The sum starts with what the last output row left of its last source row.
        sum.swap(current);
        position += down.step;
        const int target = int(position >> 16);
        while (taken < target) {
            ++taken;
            take_row();
            if (taken == target)
                break;
            for (int i = 0; i < values; ++i)
                sum[i] += current[i];
        }
        finish_row<Format>(position, down, values, sum.data(), current.data());
        Format::Pack(sum.data(), job.width, destination.Row());
        if (const ResampleResult result = destination.Put(); result != ResampleResult::Done)
            return result;
    }
    return ResampleResult::Done;
}

// Integers and floats, in floating point.
template <class Format>
class NumberReducer
{
public:
    using Value = typename Format::Value;

    explicit NumberReducer(const ResampleJob& job) : m_job(job), m_current(job.width) {}

    ResampleResult Run(const RowSource& read, const RowSink& write)
    {
        SourceRows<Format> source(m_job, read);
        DestinationRows destination(m_job, write);
        std::vector<Value> sum(m_job.width);
        ReduceRow(source.Next());
        // Integers keep to positions of 16.16.
        const Coverage down(m_job.source_height, m_job.height);
        const double step = Format::is_integer ? down.step / 65536.0 : double(m_job.source_height) / m_job.height;
        const double share = Format::is_integer ? down.share / 65535.0 : 1 / step;
        double position = 0;
        int taken = 0;
        for (int v = 0; v < m_job.height; ++v) {
            sum.swap(m_current);
            position += step;
            const int target = int(position);
            const double part_of_row = (position - target) * (Format::is_integer ? 65536 / 65535.0 : 1);
            while (taken < target) {
                ++taken;
                ReduceRow(source.Next());
                if (taken == target)
                    break;
                for (int x = 0; x < m_job.width; ++x)
                    sum[x] += m_current[x];
            }
            for (int x = 0; x < m_job.width; ++x) {
                const Value part = Value(part_of_row * m_current[x]);
                m_current[x] -= part;
                destination.Row()[x] = Format::Word(double(sum[x] + part) * share, m_job);
            }
            if (const ResampleResult result = destination.Put(); result != ResampleResult::Done)
                return result;
        }
        return ResampleResult::Done;
    }

private:
    void ReduceRow(const Value* source)
    {
        const double span = double(m_job.source_width) / m_job.width;
        double left_of_source = 1, wanted = span, sum = 0;
        int k = 0;
        for (int x = 0; x < m_job.width;) {
            const double next = source[std::min(k + 1, m_job.source_width - 1)];
            const double value =
                left_of_source * source[std::min(k, m_job.source_width - 1)] + (1 - left_of_source) * next;
            if (left_of_source < wanted) {
                sum += left_of_source * value;
                wanted -= left_of_source;
                left_of_source = 1;
                ++k;
            } else {
                m_current[x++] = Value((sum + wanted * value) / span);
                sum = 0;
                left_of_source -= wanted;
                wanted = span;
            }
        }
    }

    const ResampleJob& m_job;
    std::vector<Value> m_current;
};

} // namespace

ResampleResult shrink_rows(const ResampleJob& job, const ResultRows& band, const RowSource& read, const RowSink& write)
{
    switch (job.format) {
    case RowFormat::Integers:
        return NumberReducer<IntegerFormat>(job).Run(read, write);
    case RowFormat::Floats:
        return NumberReducer<FloatFormat>(job).Run(read, write);
    case RowFormat::Mask:
        return shrink_packed<MaskFormat>(job, band, read, write);
    case RowFormat::PackedColour:
        return shrink_packed<PackedColourFormat>(job, band, read, write);
    case RowFormat::Paint:
        return shrink_packed<PaintFormat>(job, band, read, write);
    default:
        return shrink_packed<ColourFormat>(job, band, read, write);
    }
}
