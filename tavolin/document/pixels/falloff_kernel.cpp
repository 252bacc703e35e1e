#include "tavolin/document/pixels/falloff_kernel.h"

#include "bristlon/shared/fixed_math.h"
#include "riplib/picture_database.h"
#include "riplib/rip.h"
#include "tavolin/document/picture.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr Fixed one = 0x10000;

int rounded(int64_t sum)
{
    return int((sum + 0x8000) >> 16);
}

void read_run(const picture& source, const mask_channel* mask, int row, int column, int count, uint32_t* out)
{
    if (mask)
        mask->database->pb_get_mask(row, column, count, out, 0, false);
    else
        source.pixels->pb_get(row, column, count, out);
}

} // namespace

FalloffKernel::FalloffKernel(Fixed kernel_radius)
    : top((0x8000 - kernel_radius) >> 16), left(top), bottom(1 - top), right(bottom), radius(kernel_radius)
{
}

bool FalloffKernel::BuildWeights()
{
    const size_t count = size_t(Width()) * Height();
    if (!RIP_instance().GetTileManager().memory_prep(count * sizeof(int32_t)))
        return false;
    weights.assign(count, one);
    if (count == 1)
        return true;

    std::vector<double> exact;
    double sum = 0;
    const double scale = 65536.0 / radius;
    for (int v = top; v < bottom; ++v)
        for (int h = left; h < right; ++h) {
            const double square = scale * v * scale * v + scale * h * scale * h;
            exact.push_back(square >= 1 ? 0 : 1 - 3 * square + 2 * square * std::sqrt(square));
            sum += exact.back();
        }
    std::ranges::transform(exact, weights.begin(), [sum](double weight) { return int32_t(weight / sum * one + 0.5); });
    return true;
}

void FalloffKernel::GatherBlock(const picture& source, const mask_channel* mask, int v, int h, uint32_t* block) const
{
    for (int row = top; row < bottom; ++row, block += Width())
        read_picture_row_wrapped(source, mask, v + row, h + left, Width(), block);
}

uint32_t FalloffKernel::Average(const uint32_t* block, Mode mode) const
{
    if (mode == Mode::Colour || mode == Mode::DirectColour)
        return AverageColour(block, mode == Mode::DirectColour);
    const auto channel = [&](int shift) {
        int64_t sum = 0;
        for (size_t i = 0; i < weights.size(); ++i)
            sum += int64_t(weights[i]) * (block[i] >> shift & 0xFF);
        return uint32_t(rounded(sum)) << shift;
    };
    if (mode == Mode::Mask)
        return channel(0);
    return mode == Mode::Transparency ? channel(24) : channel(16) | channel(8) | channel(0);
}

uint32_t FalloffKernel::AverageColour(const uint32_t* block, bool direct) const
{
    int64_t total = 0, red = 0, green = 0, blue = 0;
    bool all_opaque = true;
    for (size_t i = 0; i < weights.size(); ++i) {
        if (weights[i] == 0)
            continue;
        const uint32_t pixel = block[i];
        const int64_t coverage = direct ? pixel >> 24 : 255 - (pixel >> 24);
        all_opaque = all_opaque && coverage == 255;
        const int64_t share = coverage == 255 ? int64_t(weights[i]) * 64 : weights[i] * coverage * 257 >> 10;
        total += share;
        red += share * (pixel >> 16 & 0xFF);
        green += share * (pixel >> 8 & 0xFF);
        blue += share * (pixel & 0xFF);
    }
    if (total == 0)
        return 0xFF000000;
    const auto mean = [&](int64_t sum) {
        const int64_t whole = all_opaque ? sum : int64_t(double(sum) * 0x400000 / double(total));
        return uint32_t(std::min(rounded(whole >> 6), 255));
    };
    const uint32_t coverage = uint32_t(std::min(rounded(total * 255 >> 6), 255));
    return (direct ? coverage : 255 - coverage) << 24 | mean(red) << 16 | mean(green) << 8 | mean(blue);
}

void read_picture_row_wrapped(const picture& source, const mask_channel* mask, int row, int column, int count,
                              uint32_t* out)
{
    row = source.wrap_on ? wrapped(row, source.height) : std::clamp(row, 0, source.height - 1);
    while (count > 0) {
        const bool is_inside = column >= 0 && column < source.width;
        if (is_inside || source.wrap_on) {
            const int from = wrapped(column, source.width);
            const int run = std::min(count, source.width - from);
            read_run(source, mask, row, from, run, out);
            column += run;
            count -= run;
            out += run;
            continue;
        }
        // The edge pixel repeats, clear.
        const int run = column < 0 ? std::min(count, -column) : count;
        read_run(source, mask, row, column < 0 ? 0 : source.width - 1, 1, out);
        std::fill_n(out, run, *out | 0xFF000000);
        column += run;
        count -= run;
        out += run;
    }
}
