#include "tavolin/colour/colour_histogram.h"

#include "bristlon/shared/fixed_math.h"
#include "platform/toolbox/fixed.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace
{

constexpr int steps = 1 << ColourHistogram::bits, step_width = 256 / steps;
constexpr int none = -1;

using Place = std::array<int, 3>; // of a bin: red, green, blue

constexpr size_t bin_of(const Place& place)
{
    return size_t(place[0] << 2 * ColourHistogram::bits | place[1] << ColourHistogram::bits | place[2]);
}

// --- How far apart two colours look

struct Look {
    Fixed w, u, v;
};

Look look_of(const std::array<Fixed, 3>& rgb)
{
    const auto mix = [&](Fixed red, Fixed green, Fixed blue) {
        return fixed_mul_round(red, rgb[0]) + fixed_mul_round(green, rgb[1]) + fixed_mul_round(blue, rgb[2]);
    };
    constexpr Fixed third = 0x5555, darkest = 50;
    const Fixed x = mix(31195, 19595, 11469), y = mix(17170, 42992, 5374), z = mix(1311, 10551, 59572);
    const Fixed sum = x + 15 * y + 3 * z;
    const Fixed w = 2 * fixed_pow(y, third);
    if (sum < darkest)
        return {w, 0, 0};
    const Fixed strength = w + 0x999A;
    return {w, fixed_mul_round(strength, 4 * fixed_div(x, sum)), fixed_mul_round(strength, 6 * fixed_div(y, sum))};
}

double distance(const Look& a, const Look& b)
{
    const auto square = [](Fixed difference) { return fixed_mul_round(difference, difference); };
    return double(FracSqrt(square(a.w - b.w) + square(a.v - b.v) + square(a.u - b.u)) >> 7) / fixed_one;
}

// --- Boxes of colours are split, those first that hold and span most, until there are enough.

struct Box {
    Place low = {}, high = {}; // inclusive
    int64_t count = 0;         // of pixels
    int64_t priority = 0;
    int axis = none; // to split along
    bool splittable = true;
    int first = none, second = none; // what it was split into
};

class BoxTree
{
public:
    BoxTree(std::span<const uint16_t> bins, size_t most) : m_bins(bins)
    {
        Box all;
        all.high.fill(steps - 1);
        all.count = m_total = Count(all.low, all.high);
        Add(all);
        while (m_leaves < most) {
            const int next = BestLeaf(0);
            if (next == none)
                break;
            Split(next);
        }
    }

    std::vector<uint32_t> Colours() const
    {
        std::vector<uint32_t> colours;
        Collect(0, colours);
        return colours;
    }

private:
    int64_t Count(const Place& low, const Place& high) const
    {
        int64_t sum = 0;
        for (int red = low[0]; red <= high[0]; red++)
            for (int green = low[1]; green <= high[1]; green++)
                for (size_t bin = bin_of({red, green, low[2]}); bin <= bin_of({red, green, high[2]}); bin++)
                    sum += m_bins[bin];
        return sum;
    }

    int64_t CountSlice(const Box& box, size_t axis, int at) const
    {
        Place low = box.low, high = box.high;
        low[axis] = high[axis] = at;
        return Count(low, high);
    }

    void Add(Box box)
    {
        if (box.count > 0)
            for (size_t axis = 0; axis < 3; axis++) {
                while (CountSlice(box, axis, box.low[axis]) == 0)
                    box.low[axis]++;
                while (CountSlice(box, axis, box.high[axis]) == 0)
                    box.high[axis]--;
            }
        Rate(box);
        m_boxes.push_back(box);
        m_leaves++;
    }

    // The ends of an axis, at half their brightness, beside the middle of the others.
    static double Length(const Box& box, size_t axis)
    {
        constexpr int half = step_width / 2;
        const auto part = [](int value) { return fixed_div(value << 16, 255 << 16); };
        std::array<Fixed, 3> low, high;
        for (size_t i = 0; i < 3; i++)
            low[i] = high[i] = part((box.low[i] + box.high[i]) * half);
        low[axis] = part(box.low[axis] * half);
        high[axis] = part(box.high[axis] * half);
        return distance(look_of(low), look_of(high));
    }

    void Rate(Box& box) const
    {
        std::array<int64_t, 3> spread = {};
        float best = -1;
        for (size_t axis = 0; axis < 3; axis++) {
            if (box.high[axis] <= box.low[axis])
                continue;
            spread[axis] =
                box.count - std::max(CountSlice(box, axis, box.low[axis]), CountSlice(box, axis, box.high[axis]));
            const auto weight = float(Length(box, axis) * double(spread[axis]));
            if (weight > best) {
                best = weight;
                box.axis = int(axis);
            }
        }
        box.splittable = box.axis != none;
        if (!box.splittable)
            return;
        const float volume = std::sqrt(float(double(spread[0]) * double(spread[1]) * double(spread[2])));
        box.priority =
            int64_t(std::min(float(m_total), volume)) + spread[0] + spread[1] + spread[2] + spread[size_t(box.axis)];
    }

    // Of equal ones the last.
    int BestLeaf(int at) const
    {
        const Box& box = m_boxes[size_t(at)];
        if (box.first == none)
            return box.splittable ? at : none;
        const int first = BestLeaf(box.first), second = BestLeaf(box.second);
        if (first == none || second == none)
            return first == none ? second : first;
        return m_boxes[size_t(first)].priority > m_boxes[size_t(second)].priority ? first : second;
    }

    // At the slice that holds the middle pixel, but never so that one part would be empty.
    void Split(int at)
    {
        Box& box = m_boxes[size_t(at)];
        const auto axis = size_t(box.axis);
        while (box.low[axis] < box.high[axis] && CountSlice(box, axis, box.low[axis]) == 0)
            box.low[axis]++;
        while (box.high[axis] > box.low[axis] && CountSlice(box, axis, box.high[axis]) == 0)
            box.high[axis]--;
        if (box.low[axis] >= box.high[axis]) {
            box.splittable = false;
            return;
        }
        int end = box.low[axis];
        int64_t before = 0, sum = CountSlice(box, axis, end);
        while (sum <= box.count / 2) {
            before = sum;
            sum += CountSlice(box, axis, ++end);
        }
        if (end == box.high[axis]) {
            sum = before;
            end--;
        }
        Box first, second;
        first.low = second.low = box.low;
        first.high = second.high = box.high;
        first.high[axis] = end;
        second.low[axis] = end + 1;
        first.count = sum;
        second.count = box.count - sum;
        box.first = int(m_boxes.size());
        box.second = box.first + 1;
        m_leaves--;
        Add(first);
        Add(second);
    }

    void Collect(int at, std::vector<uint32_t>& colours) const
    {
        const Box& box = m_boxes[size_t(at)];
        if (box.first == none) {
            colours.push_back(ColourOf(box));
            return;
        }
        Collect(box.first, colours);
        Collect(box.second, colours);
    }

    // Black and white stay what they are; else the colour that most pixels have, or the mean.
    uint32_t ColourOf(const Box& box) const
    {
        if (box.low == Place{0, 0, 0})
            return 0;
        if (box.high == Place{steps - 1, steps - 1, steps - 1})
            return 0xFFFFFF;
        std::array<int64_t, 3> sums = {};
        for (int red = box.low[0]; red <= box.high[0]; red++)
            for (int green = box.low[1]; green <= box.high[1]; green++)
                for (int blue = box.low[2]; blue <= box.high[2]; blue++) {
                    const int64_t count = m_bins[bin_of({red, green, blue})];
                    if (count > 4 * box.count / 10)
                        return uint32_t(red << 16 | green << 8 | blue) * step_width | step_width / 2 * 0x010101;
                    sums[0] += count * red;
                    sums[1] += count * green;
                    sums[2] += count * blue;
                }
        uint32_t colour = 0;
        for (const int64_t sum : sums)
            colour = colour << 8 | uint32_t(std::min<int64_t>(sum * 255 / (box.count * (steps - 1)), 255));
        return colour;
    }

    const std::span<const uint16_t> m_bins;
    std::vector<Box> m_boxes;
    size_t m_leaves = 0;
    int64_t m_total = 0;
};

} // namespace

void ColourHistogram::Add(std::span<const uint32_t> pixels)
{
    constexpr int unused = 8 - bits;
    for (const uint32_t pixel : pixels) {
        uint16_t& bin = m_bins[bin_of({int(pixel >> (16 + unused) & (steps - 1)),
                                       int(pixel >> (8 + unused) & (steps - 1)), int(pixel >> unused & (steps - 1))})];
        if (bin < UINT16_MAX)
            bin++;
    }
}

std::vector<uint32_t> ColourHistogram::Palette(size_t most) const
{
    return BoxTree(m_bins, most).Colours();
}
