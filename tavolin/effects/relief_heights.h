#pragma once

#include "tavolin/effects/effect_surface.h"

#include <cstdint>
#include <memory>
#include <span>

// An uneven surface, of a glass or of the picture itself: a height for each pixel of what an effect changes, and for
// those around it.

// Menu 55 offers these, and behind a line the channels of the document.
enum class HeightSource : int16_t {
    Paper = 1,
    CloneDifference = 2,
    Luminance = 3,
    CloneLuminance = 4,
    FirstChannel = 6,
};

bool height_source_exists(int16_t source);

class ReliefHeights
{
public:
    static constexpr int softened_unit = 64; // softened heights have as many steps for each one of the source's

    ReliefHeights(const EffectSurface& surface, int16_t source, bool inverted, Fixed softness);
    ReliefHeights(const EffectSurface& surface, const Rect& area, int16_t source, bool inverted, Fixed softness);

    // A row from the area's left side on, with one pixel more; there is one above the area, too. Beyond the pixels that
    // there are, the outermost ones go on.
    std::span<const int32_t> Row(int v) const;
    int Unit() const { return m_unit; }
    int Steps() const { return m_steps; } // of differences, in each one between whole colours; part of the unit

private:
    int Width() const { return m_bounds.right - m_bounds.left; }
    int Height() const { return m_bounds.bottom - m_bounds.top; }
    int32_t* RowAt(int index) const { return &m_heights[size_t(index) * size_t(Width() + 1)]; }

    void Take(const EffectSurface& surface, int16_t source);
    void TakeLuminance(const EffectSurface& surface);
    void TakeDifference(const EffectSurface& surface);
    void Invert();
    void SoftenRows(int reach);
    void SoftenColumns(int reach);
    void AddLastColumn();

    const int m_left, m_right; // of the area
    Rect m_bounds;
    const int m_steps;
    int m_unit = 1;
    std::unique_ptr<int32_t[]> m_heights; // rows with one more place
};
