#include "tavolin/effects/surface/colour_affinity.h"

#include <cmath>
#include <numbers>

namespace
{

float eye_response(float light)
{
    return light > 0.008856f ? std::cbrt(light) : 7.787f * light + 0.13793f;
}

} // namespace

ColourAffinity::LabColour::LabColour(uint32_t pixel)
{
    const float red = float(pixel >> 16 & 0xFF) / 255, green = float(pixel >> 8 & 0xFF) / 255,
                blue = float(pixel & 0xFF) / 255;
    // Parts of white light
    const float x = (0.412453f * red + 0.357580f * green + 0.180423f * blue) * 1.05244004f;
    const float y = 0.212671f * red + 0.715160f * green + 0.072169f * blue;
    const float z = (0.019334f * red + 0.119193f * green + 0.950227f * blue) * 0.91955298f;
    const float middle = eye_response(y);
    lightness = y > 0.008856f ? 116 * middle - 16 : 903.3f * y;
    a = 500 * (eye_response(x) - middle);
    b = 200 * (middle - eye_response(z));
}

float ColourAffinity::LabColour::Hue() const
{
    const float turn = std::atan2(b, a) / (2 * std::numbers::pi_v<float>);
    return turn < 0 ? turn + 1 : turn;
}

float ColourAffinity::LabColour::Chroma() const
{
    return std::hypot(a, b);
}

ColourAffinity::ColourAffinity(uint32_t colour, const AffinityWeights& weights)
    : m_weights(weights), m_colour(colour), m_hue(m_colour.Hue()), m_chroma(m_colour.Chroma())
{
}

float ColourAffinity::Of(uint32_t pixel) const
{
    const LabColour colour(pixel);
    float affinity = 0;
    if (m_weights.distance != 0) {
        const float l = colour.lightness - m_colour.lightness, a = colour.a - m_colour.a, b = colour.b - m_colour.b;
        affinity += m_weights.distance * 0.01f * std::sqrt(l * l + a * a + b * b);
    }
    if (m_weights.hue != 0) {
        const float difference = std::abs(colour.Hue() - m_hue);
        affinity += m_weights.hue * (difference > 0.5f ? 1 - difference : difference);
    }
    if (m_weights.chroma != 0)
        affinity += m_weights.chroma * 0.01f * std::abs(colour.Chroma() - m_chroma);
    if (m_weights.lightness != 0)
        affinity += m_weights.lightness * 0.01f * std::abs(colour.lightness - m_colour.lightness);
    return affinity;
}
