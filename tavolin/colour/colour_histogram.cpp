#include "tavolin/colour/colour_histogram.h"

#include <algorithm>
#include <utility>

namespace
{

constexpr int bits = 5, steps = 1 << bits;

constexpr size_t bin_of(uint32_t pixel)
{
    return (pixel >> 19 & 31) << 10 | (pixel >> 11 & 31) << 5 | (pixel >> 3 & 31);
}

constexpr int step_of(uint32_t bin, int channel)
{
    return int(bin >> (bits * channel)) & (steps - 1);
}

} // namespace

ColourHistogram::ColourHistogram() : bins(size_t(1) << 3 * bits) {}

void ColourHistogram::Add(std::span<const uint32_t> pixels)
{
    for (const uint32_t pixel : pixels) {
        Bin& bin = bins[bin_of(pixel)];
        ++bin.count;
        bin.red += pixel >> 16 & 0xFF;
        bin.green += pixel >> 8 & 0xFF;
        bin.blue += pixel & 0xFF;
    }
}

// Boxes of colours are split, the ones that hold and span most first, until there are enough.
std::vector<uint32_t> ColourHistogram::Palette(size_t most) const
{
    using Box = std::vector<uint32_t>; // of bins
    const auto weight = [this](const Box& box) {
        uint64_t sum = 0;
        for (const uint32_t bin : box)
            sum += bins[bin].count;
        return sum;
    };
    const auto widest = [](const Box& box) {
        std::pair<int, int> best = {0, 0}; // width, channel
        for (int channel = 0; channel < 3; ++channel) {
            const auto [least, greatest] =
                std::ranges::minmax(box, {}, [channel](uint32_t bin) { return step_of(bin, channel); });
            best = std::max(best, {step_of(greatest, channel) - step_of(least, channel), channel});
        }
        return best;
    };
    struct Rated {
        double rating;
        Box box;
        int channel;
    };
    const auto rated = [&](Box box) {
        const auto [width, channel] = widest(box);
        const double rating = double(width) * double(weight(box));
        return Rated{rating, std::move(box), channel};
    };

    Box all;
    for (uint32_t bin = 0; bin < bins.size(); ++bin)
        if (bins[bin].count)
            all.push_back(bin);
    if (all.empty())
        return {};
    std::vector<Rated> boxes;
    boxes.push_back(rated(std::move(all)));
    while (boxes.size() < most) {
        const auto largest = std::ranges::max_element(boxes, {}, &Rated::rating);
        if (largest->rating == 0)
            break;
        Box box = std::move(largest->box);
        const int channel = largest->channel;
        std::ranges::sort(box, {}, [channel](uint32_t bin) { return step_of(bin, channel); });
        const uint64_t half = weight(box) / 2;
        size_t split = 1;
        for (uint64_t sum = bins[box[0]].count; split + 1 < box.size() && sum < half; ++split)
            sum += bins[box[split]].count;
        Box rest(box.begin() + ptrdiff_t(split), box.end());
        box.resize(split);
        *largest = rated(std::move(box));
        boxes.push_back(rated(std::move(rest)));
    }

    std::vector<uint32_t> palette;
    for (const Rated& one : boxes) {
        Bin sum;
        for (const uint32_t bin : one.box) {
            sum.count += bins[bin].count;
            sum.red += bins[bin].red;
            sum.green += bins[bin].green;
            sum.blue += bins[bin].blue;
        }
        palette.push_back(uint32_t(sum.red / sum.count << 16 | sum.green / sum.count << 8 | sum.blue / sum.count));
    }
    return palette;
}
