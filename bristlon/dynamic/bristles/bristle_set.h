#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <vector>

struct DynamicBrushShared;

namespace bristlon
{

// One bristle: its place in the brush, the paint that it carries, and where it is. Positions are pixels of the target.
struct BrushBristle {
    float offset_x = 0, offset_y = 0; // from the pen at full size, pixels
    float u = 0, v = 0;               // in the unit disc
    float weight = 1;                 // strength
    float size_factor = 1;            // of its ink stamps
    float volume_factor = 1;
    float thickness = 1;  // of oil bristles
    float tip_factor = 1; // how firmly a deformable tip presses it down

    float x = 0, y = 0;
    float prev_x = 0, prev_y = 0; // a step ago
    float spread = 1;             // how far the pen's pressure lets it stand from the middle, of its offset
    float slip = 0;               // pixels that it was moved by a change of this

    uint32_t loaded_color = 0; // 0x00RRGGBB
    uint32_t color = 0;        // what it lays down
    uint32_t trail_color = 0;  // what it carries on to the next step; oil has the amount in the top byte
    uint32_t depth = 0x8000;
    float paint_load = 0;

    // `reach`: from the middle to the bristle at full size, as far as the share changes it.
    void SpreadTo(float share, float reach)
    {
        slip = reach * std::abs(share - spread);
        spread = share;
    }

    // Of its paint, on a step of the pen. Where a brush is pressed down or lifted faster than it moves on, its hairs
    // slide over the paper and would draw a star.
    float ShareWhileSlipping(float pen_way) const
    {
        return slip > pen_way ? std::max(2 - slip / std::max(pen_way, 0.001f), 0.0f) : 1;
    }

    // The next way starts here.
    void Arrive()
    {
        prev_x = x;
        prev_y = y;
    }
};

// Spreads bristles over the brush's disc, as densely as its feature size says. The same variant and generators give
// the same bristles, and the generators are left as they are.
std::vector<BrushBristle> bristles_in_disc(const DynamicBrushShared& shared);

// The same number of bristles with nothing but their random properties, for a brush that places them itself.
std::vector<BrushBristle> loose_bristles(const DynamicBrushShared& shared, size_t count);

// Distance between neighbouring bristles, pixels.
float bristle_spacing();

} // namespace bristlon
