#pragma once

#include "tavolin/effects/effect_surface.h"

#include <cstdint>
#include <memory>

class CEmap;

// Gives a picture the look of a surface with relief: heights come from its paper, its own brightness or another
// source, and lights fall on their slopes.

struct SurfaceTexture {
    // Menu 55 offers these, and behind a line the channels of the document.
    enum Source : int16_t { kPaper = 1, kCloneDifference = 2, kLuminance = 3, kCloneLuminance = 4, kLineInMenu = 5 };

    int16_t source = kPaper;
    int16_t inverted = 0;
    int16_t amount = 70;                                 // of relief, 0 to 200 percent
    int16_t picture = 4096, shine = 820, reflection = 0; // how the surface takes the light, 0 to 4096
    Fixed soften = 0;                                    // radius in pixels
    float slope = 0;                                     // as it counts as the usual one; 0: that of the heights
};

bool height_source_exists(int16_t source);

// Whether the heights differ: their slope is another one, too.
bool have_other_heights(const SurfaceTexture& a, const SurfaceTexture& b);

// How steep the heights of an area are in the mean.
float mean_slope(const EffectSurface& surface, const SurfaceTexture& texture);

EffectWork shade_with(const SurfaceTexture& texture, CEmap& lights);

// The heights of an area, with one pixel above and one to the right.
class HeightMap
{
public:
    static constexpr int unit = 64; // one level of grey

    HeightMap(const EffectSurface& surface, const Rect& area, const SurfaceTexture& texture);

    // From any thread, also beyond the picture.
    const int32_t* Row(int v) const;
    int Column(int h) const; // in a row

private:
    void Take(const EffectSurface& surface, const SurfaceTexture& texture);
    void TakeDifference(const EffectSurface& surface, bool inverted);
    void Soften(int radius);
    int32_t* RowAt(int index) { return &m_heights[size_t(index) * size_t(m_width)]; }

    Rect m_bounds;
    int m_width;
    bool m_wraps; // goes on at the opposite edge
    std::unique_ptr<int32_t[]> m_heights;
};
