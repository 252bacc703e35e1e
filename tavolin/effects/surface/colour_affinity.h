#pragma once

#include <cstdint>

// How near the colours of a picture are to one colour, as the eye sees it.

struct AffinityWeights {
    float distance = 1; // of the whole colour
    float hue = 0;
    float chroma = 0;
    float lightness = 0;

    float Sum() const { return distance + hue + chroma + lightness; }
};

class ColourAffinity
{
public:
    ColourAffinity(uint32_t colour, const AffinityWeights& weights);
    float Of(uint32_t pixel) const; // 0 for the colour itself; colours that differ much have about the sum of weights

private:
    struct LabColour {
        float lightness, a, b;

        explicit LabColour(uint32_t pixel);
        float Hue() const; // a part of the circle
        float Chroma() const;
    };

    const AffinityWeights m_weights;
    const LabColour m_colour;
    const float m_hue, m_chroma;
};
