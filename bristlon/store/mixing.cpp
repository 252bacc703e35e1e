#include "bristlon/store/mixing.h"

#include "bristlon/engine/state.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/pixels.h"
#include "bristlon/store/well.h"
#include "platform/drawing/vectors.h"
#include "riplib/tile.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace bristlon
{

namespace
{

constexpr int lanes_of_row = 4 * tile_size;

constexpr std::array<int16_t, lanes_of_row> halves = [] {
    std::array<int16_t, lanes_of_row> terms{};
    terms.fill(32);
    return terms;
}();

// Rounding terms that cover the whole of a level, each equally often: 1 to 63, since with 0 or 64 full paint would miss
// its colour by a level here and there. They go on by about three quarters of a level from pixel to pixel, and by other
// odd parts from row to row, dab to dab and stroke to stroke: what one rounds up, the next one makes good. Long enough
// for a run from any of them.
constexpr int dither_places = 191;
constexpr std::array<int16_t, 4 * (dither_places + tile_size)> dither_terms = [] {
    std::array<int16_t, 4 * (dither_places + tile_size)> terms{};
    for (int i = 0; i < int(terms.size()); ++i)
        terms[size_t(i)] = int16_t(i / 4 * 144 % dither_places * 64 / dither_places | 1);
    return terms;
}();

struct Dither {
    uint32_t stroke = 0, dab = 0;
};
Dither dither;

// Layer pixels as they look on white, moved toward colours, and made less transparent. What a pixel without
// transparency needs comes out of the same sums. Where colours are dithered, transparency is, too: many faint dabs
// would stand still at the same step otherwise.
[[FOR_WIDEST_VECTORS]] void mix_over_white(uint32_t* __restrict pixels, const uint32_t* __restrict colors,
                                           const uint16_t* __restrict weights, const int16_t* __restrict rounding,
                                           int count)
{
    const bool dithers = rounding != to_nearest;
    for (int i = 0; i < count; ++i) {
        uint64_t terms; // all four, which are alike: with one alone, vectors would stop before the end of a run
        __builtin_memcpy(&terms, rounding + 4 * i, sizeof terms);
        const uint32_t pixel = pixels[i], ink = ~pixel, color = ~colors[i]; // counted from white and from clear
        const int32_t weight = weights[i], coverage = weight >> 7, term = int32_t(terms & 0xFF) << 9;
        const int32_t own_opacity = int32_t(ink >> 24), seen_weight = own_opacity * 257;
        const auto moved = [=](int32_t from, int32_t to) { return from - (((from - to) * weight + term) >> 15); };
        const auto mixed = [=](int32_t own, int32_t to) { return moved((own * seen_weight + 0x8000) >> 16, to); };
        const int32_t red = mixed(red_of(ink), red_of(color));
        const int32_t green = mixed(green_of(ink), green_of(color));
        const int32_t blue = mixed(blue_of(ink), blue_of(color));
        const int32_t opacity =
            dithers ? moved(own_opacity, 255) : (((255 - coverage) * seen_weight + 0x8000) >> 16) + coverage;
        const int32_t most = std::max(std::max(opacity, red), std::max(green, blue));
        const int32_t scale = int32_t(0x7F8000 / float(std::max(most, 1))); // exact, and faster than a table
        const auto own = [=](int32_t channel) { return (scale * (most - channel) + 0x4000) >> 15; };
        const uint32_t painted = pack_pixel(255 - most, own(red), own(green), own(blue));
        // Chosen by bits: a condition would hold for the division as well, and keep the loop out of vectors.
        const uint32_t kept = (weight == 0) | (opacity == 0) ? 0xFFFFFFFF : 0;
        pixels[i] = (painted & ~kept) | (pixel & kept);
    }
}

} // namespace

const Rounding to_nearest = halves.data();

void restart_dither()
{
    ++dither.stroke;
    dither.dab = 0;
}

void advance_dither()
{
    ++dither.dab;
}

uint32_t stroke_number()
{
    return dither.stroke;
}

void set_stroke_number(uint32_t number)
{
    dither.stroke = number;
}

uint32_t lots_of_dab()
{
    return dither.stroke * 0xC2B2AE3Du ^ dither.dab * 0x27D4EB2Fu;
}

Rounding dithered(const StoreRowRec& run)
{
    const int of_dab = int(dither.dab % dither_places) * 30 + int(dither.stroke % dither_places) * 31;
    return dither_terms.data() + 4 * wrapped(of_dab + run.y * 18 + run.x, dither_places);
}

[[FOR_WIDEST_VECTORS]] void mix_pixels(uint32_t* pixels, const uint32_t* colors, const uint16_t* weights,
                                       Rounding rounding, int count)
{
    // Four lanes a pixel in 16 bits. A difference times 128 keeps its sign, and the upper half of its product with a
    // weight of 15 bits carries six bits of fraction.
    alignas(64) int16_t lane_weights[lanes_of_row];
    for (int i = 0; i < count; ++i) {
        const uint64_t colors_only = uint64_t(weights[i]) * 0x0000000100010001;
        __builtin_memcpy(lane_weights + 4 * i, &colors_only, sizeof colors_only);
    }
    uint8_t* __restrict to = reinterpret_cast<uint8_t*>(pixels);
    const uint8_t* __restrict from = reinterpret_cast<const uint8_t*>(colors);
    const int16_t* __restrict terms = rounding;
    for (int i = 0; i < 4 * count; ++i) {
        const int16_t difference = int16_t((from[i] - to[i]) * 128);
        const int16_t step = int16_t(difference * lane_weights[i] >> 16);
        to[i] = uint8_t(to[i] + int16_t(int16_t(step + terms[i]) >> 6));
    }
}

void mix_layer_pixels(uint32_t* pixels, const uint32_t* colors, uint16_t* weights, Rounding rounding, int count)
{
    if (rounding == to_nearest) // less than one step of coverage adds up by dithering only
        for (int i = 0; i < count; ++i)
            weights[i] = weights[i] < 128 ? 0 : weights[i];
    uint32_t transparent = 0;
    for (int i = 0; i < count; ++i)
        transparent |= pixels[i];
    if (transparent >> 24 == 0)
        mix_pixels(pixels, colors, weights, rounding, count);
    else
        mix_over_white(pixels, colors, weights, rounding, count);
}

void mix_run(const StoreRowRec& run, const BrushStateRec& state, const uint32_t* colors, uint16_t* weights,
             Rounding rounding)
{
    if (state.transparency_mode)
        mix_layer_pixels(run.dest, colors, weights, rounding, run.count);
    else
        mix_pixels(run.dest, colors, weights, rounding, run.count);
}

uint32_t mix_paints(uint32_t a, uint32_t b, float share)
{
    const float opaque_a = float(255 - (a >> 24)), opaque_b = float(255 - (b >> 24));
    const float from_a = opaque_a * (1 - share), from_b = opaque_b * share, all = from_a + from_b;
    if (!(all > 0))
        return 0xFF000000;
    const int32_t opaque = int32_t(opaque_b > opaque_a ? std::ceil(all) : all); // or it would never get there
    return uint32_t(255 - std::min(opaque, 255)) << 24 | blend_pixels_f(a, b, from_b / all);
}

uint32_t smear_pixel(uint32_t pixel, uint32_t paint, int32_t amount, bool keeps_transparency)
{
    const auto moved = [&](int32_t from, int32_t to) { return from + fixed_mul_round(to - from, amount); };
    if (keeps_transparency) {
        amount = int32_t(int64_t(amount) * (255 - (paint >> 24)) / 255);
        return (pixel & 0xFF000000) | change_colors(pixel, paint, moved);
    }
    const OverWhite seen = split_pixel_over_white(pixel), to = split_pixel_over_white(paint);
    if (seen.transparency == 255 && to.transparency == 255)
        return pixel;
    return encode_over_white({moved(seen.transparency, to.transparency), moved(seen.red, to.red),
                              moved(seen.green, to.green), moved(seen.blue, to.blue)});
}

void mix_run(const StoreRowRec& run, const BrushStateRec& state, uint32_t color, uint16_t* weights, Rounding rounding)
{
    if (color >> 24 && smears_layer()) {
        for (int i = 0; i < run.count; ++i)
            if (weights[i])
                run.dest[i] = smear_pixel(run.dest[i], color, weights[i] * 2, !state.transparency_mode);
        return;
    }
    uint32_t colors[tile_size];
    std::fill_n(colors, run.count, color);
    mix_run(run, state, colors, weights, rounding);
}

} // namespace bristlon
