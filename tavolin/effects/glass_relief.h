#pragma once

#include "tavolin/effects/effect_surface.h"

#include "platform/toolbox/types.h"

#include <cstdint>
#include <span>
#include <vector>

// The uneven surface of a glass: a height for each pixel of what an effect changes, and for those around it.

enum class GlassSource : int16_t { // stored numbers
    Paper = 1,
    CloneDifference = 2,
    Luminance = 3,
    CloneLuminance = 4,
    FirstChannel = 6,
};

bool glass_source_exists(int16_t source);

class GlassRelief
{
public:
    static constexpr int softened_unit = 64; // softened heights have as many steps for each one of the source's

    GlassRelief(const EffectSurface& surface, int16_t source, bool inverted, Fixed softness);

    // The row from the area's left side on, and one pixel more unless the picture ends there. Beyond the top the first
    // row goes on.
    std::span<const int32_t> Row(int v) const;
    int Unit() const { return m_unit; }

private:
    int Width() const { return m_bounds.right - m_bounds.left; }
    int Height() const { return m_bounds.bottom - m_bounds.top; }
    void Soften(int reach);
    void SoftenRows(int reach);
    void SoftenColumns(int reach);

    const int m_left, m_right; // of the area
    Rect m_bounds;
    int m_unit = 1;
    std::vector<int32_t> m_heights;
};
