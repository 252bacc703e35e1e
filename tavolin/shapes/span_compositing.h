#pragma once

#include <cstdint>
#include <span>

class CoverageBitmap;
struct DrawingBuffer;

// Lays colours over runs of pixels 0xTTRRGGBB, TT = 0 opaque. Opacity counts to 65536, and so does coverage, or to 255
// where it has 8 bits.

enum class SpanMethod {
    Normal,
    ColourOfLightness, // the colour above in the lightness below
    Invert,
    Lighter, // the one of the two that is brighter
    LightnessAsHue,
    Dissolve,
    Multiply,
    Screen,
    Overlay,
    SoftLight,
    HardLight,
    Darken,
    Lighten,
    Difference,
    Hue,
    Saturation,
    Colour,
    Value,
};
SpanMethod composite_to_span_mode(int layer_method); // the nearest one to that of a layer

// A weight of 65536 gives all of `above`; below it the top byte stays.
uint32_t blend_lerp(uint32_t below, uint32_t above, int32_t weight);

void composite_pixels_cov(SpanMethod method, int32_t opacity, uint32_t* below, const uint32_t* above,
                          std::span<const int32_t> coverage);
void composite_pixels_cov8(SpanMethod method, int32_t opacity, uint32_t* below, const uint32_t* above,
                           std::span<const uint8_t> coverage);
void composite_colour_cov(SpanMethod method, int32_t opacity, uint32_t* below, uint32_t colour,
                          std::span<const int32_t> coverage);
void composite_colour_cov8(SpanMethod method, int32_t opacity, uint32_t* below, uint32_t colour,
                           std::span<const uint8_t> coverage);
void composite_colour_run(SpanMethod method, int32_t opacity, std::span<uint32_t> below, uint32_t colour);

// Where both lie; the bitmap's sides count in pixels of the buffer.
void composite_coverage_bitmap(const CoverageBitmap& covered, const DrawingBuffer& buffer, uint32_t colour,
                               SpanMethod method, int32_t opacity);

void accumulate_coverage_mask(int32_t opacity, uint8_t* mask, std::span<const int32_t> coverage);
