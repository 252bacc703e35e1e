#pragma once

#include "bristlon/dynamic/oil/oil_rib.h"

namespace bristlon
{

// What part of a stroke is being painted.
enum class OilPart { Dab, Start, Middle, Turn, End };

// One pixel under the oil brush.
struct OilPixel {
    uint32_t* color = nullptr; // null: the stroke leaves colours alone
    uint32_t* depth = nullptr; // null: and depths
    int selection = 0;         // 0 to 255: how much the selection keeps back
    int grain = 0;             // of the paper
    int column = 0, row = 0;
    float along = 0;    // 0 where the brush was, 1 where it is
    float across = 0;   // from its first sample to its last
    float coverage = 1; // less on the smoothed sides
    bool on_side = false;
};

// Lays the brush's paint on pixels between two places of the brush.
class OilDeposit
{
public:
    // `edge_length` is the brush's, in pixels; `number` counts the places of a stroke.
    OilDeposit(const CBrush& brush, const OilRib& rib, const OilValues& values, OilPart part, float edge_length,
               int number);

    // True when the pixel is painted well, false when the stroke may come back to it.
    bool Paint(const OilPixel& pixel) const;

private:
    struct Mixture; // the samples that fall on one pixel, mixed

    bool MixSamples(const OilPixel& pixel, Mixture& paint) const;
    bool BreakIntoStreaks(const OilPixel& pixel, Mixture& paint) const;
    bool Fade(const OilPixel& pixel, Mixture& paint) const;
    void WriteColor(uint32_t& pixel, const Mixture& paint, float opacity) const;
    void WriteDepth(const OilPixel& pixel, const Mixture& paint) const;

    const OilRib& m_rib;
    const OilValues& m_values;
    const OilPart m_part;
    const float m_edge_length;
    const float m_samples_per_pixel;
    const int m_number;
    const bool m_edits_mask;
    const bool m_transparent; // pixels carry a transparency
    const bool m_keeps_clear; // clear pixels stay clear
    const bool m_selects;
};

} // namespace bristlon
