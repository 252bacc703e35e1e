#include "tavolin/shapes/span_compositing.h"

#include "bristlon/shared/random.h"
#include "riplib/combine/colour_math.h"
#include "tavolin/document/rects.h"
#include "tavolin/shapes/coverage_bitmap.h"
#include "tavolin/shapes/shape_drawing.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace
{

constexpr int32_t whole = 65536;
constexpr uint32_t top_byte = 0xFF000000, colour_bits = 0x00FFFFFF;

// --- What a method makes of two pixels

using Blend = uint32_t (*)(uint32_t below, uint32_t above);

template <int (*blend)(int below, int above)>
uint32_t channel_by_channel(uint32_t below, uint32_t above)
{
    return with_top_byte_of(above,
                            colour_from(blend(red_of(below), red_of(above)), blend(green_of(below), green_of(above)),
                                        blend(blue_of(below), blue_of(above))));
}

constexpr int overlaid(int below, int above)
{
    return below >= 128 ? 255 - (511 - 2 * below) * (255 - above) / 255 : 2 * above * below / 255;
}

HueColour exact_hls(uint32_t pixel)
{
    const float red = float(red_of(pixel)) / 255, green = float(green_of(pixel)) / 255,
                blue = float(blue_of(pixel)) / 255;
    const float high = std::max({red, green, blue}), low = std::min({red, green, blue});
    const float chroma = high - low, lightness = (high + low) / 2;
    const auto rounded = [](float value) { return int(std::lround(value)); };
    if (chroma == 0)
        return {0, 0, rounded(lightness * 255)};
    const float saturation = std::min(chroma / (lightness <= 0.5f ? high + low : 2 - high - low), 1.0f);
    const float hue = red == high     ? (green - blue) / (6 * chroma) + 1 / 3.0f
                      : green == high ? (blue - red) / (6 * chroma) + 2 / 3.0f
                                      : (red - green) / (6 * chroma);
    return {rounded(hue * 256) & 0xFF, rounded(saturation * 255), rounded(lightness * 255)};
}

uint32_t exact_rgb(HueColour hls)
{
    const float hue = float(hls.hue) / 256, saturation = float(hls.saturation) / 255,
                lightness = float(hls.level) / 255;
    const float high =
        lightness <= 0.5f ? lightness * (1 + saturation) : lightness + saturation - lightness * saturation;
    const float low = 2 * lightness - high;
    const auto channel = [&](float strongest) {
        const float away = std::abs(hue - strongest), distance = std::min(away, 1 - away);
        const float value = low + (high - low) * std::clamp(2 - 6 * distance, 0.0f, 1.0f);
        return int(std::lround(std::min(value, 1.0f) * 255));
    };
    return colour_from(channel(1 / 3.0f), channel(2 / 3.0f), channel(0));
}

constexpr Blend blends[] = {
    [](uint32_t, uint32_t above) { return above; },
    [](uint32_t below, uint32_t above) {
        const HueColour colour = exact_hls(above);
        return with_top_byte_of(below, exact_rgb({colour.hue, colour.saturation, exact_hls(below).level}));
    },
    [](uint32_t below, uint32_t) { return ~below; },
    [](uint32_t below, uint32_t above) {
        return hundredfold_luminance(below) < hundredfold_luminance(above) ? above : below;
    },
    [](uint32_t below, uint32_t above) {
        const HueColour old = exact_hls(below);
        return with_top_byte_of(below, exact_rgb({exact_hls(above).level, old.saturation, old.level}));
    },
    nullptr, // Dissolve replaces single pixels
    channel_by_channel<[](int below, int above) { return below * above / 256; }>,
    channel_by_channel<[](int below, int above) { return 255 - (255 - below) * (255 - above) / 255; }>,
    channel_by_channel<overlaid>,
    channel_by_channel<[](int below, int above) {
        return above >= 128 ? below + (255 - below) * (above - 128) / 255 / 2 : below - below * (128 - above) / 255 / 2;
    }>,
    channel_by_channel<[](int below, int above) { return overlaid(above, below); }>,
    channel_by_channel<[](int below, int above) { return std::min(below, above); }>,
    channel_by_channel<[](int below, int above) { return std::max(below, above); }>,
    nullptr, // Difference weighs the colour first
    [](uint32_t below, uint32_t above) { return with_top_byte_of(below, hue_target(below, above)); },
    [](uint32_t below, uint32_t above) {
        return hsv_from_rgb(above).saturation ? with_top_byte_of(below, saturation_target(below, above)) : below;
    },
    [](uint32_t below, uint32_t above) { return with_top_byte_of(below, colour_target(below, above)); },
    [](uint32_t below, uint32_t above) { return with_top_byte_of(below, value_target(below, above)); },
};

constexpr bool is_channel_by_channel(SpanMethod method)
{
    return method >= SpanMethod::Multiply && method <= SpanMethod::Lighten;
}

// --- Runs

constexpr int32_t weight_of(int32_t opacity, int32_t coverage)
{
    return (opacity >> 3) * (coverage >> 1) >> 12;
}

bool wins_lot(int32_t weight)
{
    random_u16();
    const int32_t lot = random_state() >> 12 & 0xFFFF;
    return weight > 0 && std::min(weight, whole - 1) >= lot;
}

uint32_t difference(uint32_t below, uint32_t above, int32_t weight)
{
    const auto channel = [weight](int from, int taken) { return std::abs(from - ((taken * weight + 0x8000) >> 16)); };
    return with_top_byte_of(below, colour_from(channel(red_of(below), red_of(above)),
                                               channel(green_of(below), green_of(above)),
                                               channel(blue_of(below), blue_of(above))));
}

template <class AboveAt, class WeightAt>
void composite(SpanMethod method, uint32_t* below, size_t count, const AboveAt& above, const WeightAt& weight)
{
    const Blend blend = blends[size_t(method)];
    for (size_t i = 0; i < count; ++i) {
        if (method == SpanMethod::Dissolve)
            below[i] = wins_lot(weight(i)) ? above(i) : below[i];
        else if (method == SpanMethod::Difference)
            below[i] = difference(below[i], above(i), std::clamp(weight(i), 0, whole));
        else
            below[i] = blend_lerp(below[i], blend(below[i], above(i)), weight(i));
    }
}

// All of the opacity: what is covered as a whole has the very colour, and black is never left a shade lighter.
void cover_with_colour(uint32_t* below, uint32_t colour, std::span<const int32_t> coverage)
{
    const int32_t rounding = colour == 0 ? 0x7FFF : 0;
    for (size_t i = 0; i < coverage.size(); ++i) {
        const int32_t covered = std::max(coverage[i], 0);
        if (covered >= whole) {
            below[i] = colour;
            continue;
        }
        const auto mixed = [&](int from, int to) { return from + (((to - from) * (covered >> 1) + rounding) >> 15); };
        below[i] = with_top_byte_of(below[i], colour_from(mixed(red_of(below[i]), red_of(colour)),
                                                          mixed(green_of(below[i]), green_of(colour)),
                                                          mixed(blue_of(below[i]), blue_of(colour))));
    }
}

// The last step of 8 bits is all of a pixel.
constexpr int32_t fine_coverage(uint8_t coverage)
{
    return coverage == 255 ? whole : coverage * 257;
}

} // namespace

SpanMethod composite_to_span_mode(int layer_method)
{
    using enum SpanMethod;
    constexpr SpanMethod modes[] = {Normal,
                                    Multiply,
                                    ColourOfLightness,
                                    Invert,
                                    Multiply,
                                    Lighter,
                                    LightnessAsHue,
                                    Normal,
                                    Normal,
                                    Dissolve,
                                    Normal,
                                    Multiply,
                                    Screen,
                                    Overlay,
                                    SoftLight,
                                    HardLight,
                                    Normal,
                                    Darken,
                                    Lighten,
                                    Difference,
                                    Normal,
                                    Hue,
                                    Saturation,
                                    Colour,
                                    Value,
                                    Multiply};
    return layer_method >= 0 && layer_method < int(std::size(modes)) ? modes[layer_method] : Normal;
}

uint32_t blend_lerp(uint32_t below, uint32_t above, int32_t weight)
{
    if (weight >= whole)
        return above;
    if (weight < 1)
        return below;
    const auto mixed = [part = weight >> 1](int from, int to) {
        return std::clamp(from + (((to - from) * part + 0x4000) >> 15), 0, 255);
    };
    return with_top_byte_of(below,
                            colour_from(mixed(red_of(below), red_of(above)), mixed(green_of(below), green_of(above)),
                                        mixed(blue_of(below), blue_of(above))));
}

void composite_pixels_cov(SpanMethod method, int32_t opacity, uint32_t* below, const uint32_t* above,
                          std::span<const int32_t> coverage)
{
    if (opacity > 0)
        composite(
            method, below, coverage.size(), [&](size_t i) { return above[i]; },
            [&](size_t i) { return weight_of(opacity, coverage[i]); });
}

void composite_pixels_cov8(SpanMethod method, int32_t opacity, uint32_t* below, const uint32_t* above,
                           std::span<const uint8_t> coverage)
{
    if (opacity > 0)
        composite(
            method, below, coverage.size(), [&](size_t i) { return above[i]; },
            [&](size_t i) { return weight_of(opacity, fine_coverage(coverage[i])); });
}

void composite_colour_cov(SpanMethod method, int32_t opacity, uint32_t* below, uint32_t colour,
                          std::span<const int32_t> coverage)
{
    if (opacity <= 0)
        return;
    if (method == SpanMethod::Normal && opacity >= whole) {
        cover_with_colour(below, colour, coverage);
        return;
    }
    const uint32_t above = is_channel_by_channel(method) ? colour & colour_bits : colour;
    composite(
        method, below, coverage.size(), [=](size_t) { return above; },
        [&](size_t i) { return weight_of(opacity, coverage[i]); });
}

void composite_colour_cov8(SpanMethod method, int32_t opacity, uint32_t* below, uint32_t colour,
                           std::span<const uint8_t> coverage)
{
    if (opacity <= 0)
        return;
    const bool keeps_top = method == SpanMethod::Normal || method == SpanMethod::Dissolve;
    const uint32_t own_top = keeps_top || is_channel_by_channel(method) ? 0 : colour & top_byte;
    composite(
        method, below, coverage.size(),
        [&](size_t i) { return (keeps_top ? below[i] & top_byte : own_top) | (colour & colour_bits); },
        [&](size_t i) { return weight_of(opacity, fine_coverage(coverage[i])); });
}

void composite_colour_run(SpanMethod method, int32_t opacity, std::span<uint32_t> below, uint32_t colour)
{
    if (opacity <= 0)
        return;
    const uint32_t above = is_channel_by_channel(method) ? colour & colour_bits : colour;
    composite(
        method, below.data(), below.size(), [=](size_t) { return above; }, [=](size_t) { return opacity; });
}

void composite_coverage_bitmap(const CoverageBitmap& covered, const DrawingBuffer& buffer, uint32_t colour,
                               SpanMethod method, int32_t opacity)
{
    const Rect common = common_rect(covered.Area(), {0, 0, to_short(buffer.rows), to_short(buffer.width)});
    if (is_empty_rect(common))
        return;
    for (int v = common.top; v < common.bottom; ++v)
        composite_colour_cov8(
            method, opacity, buffer.pixels + ptrdiff_t(v) * buffer.width + common.left, colour,
            covered.Row(v).subspan(size_t(common.left - covered.Area().left), size_t(rect_width(common))));
}

void accumulate_coverage_mask(int32_t opacity, uint8_t* mask, std::span<const int32_t> coverage)
{
    for (const int32_t covered : coverage) {
        const int32_t weight = std::clamp(opacity >= whole ? covered : weight_of(opacity, covered), 0, whole);
        *mask = uint8_t(std::min(255, *mask + (((255 - *mask) * weight + 0x8000) >> 16)));
        ++mask;
    }
}
