#pragma once

#include "tavolin/effects/effect_surface.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <span>

// Blurs by any radius, at a cost that grows with its logarithm: a pixel mixes with its neighbours by the weights 1, 2,
// 1, across and down, and does so again and again with pixels twice as far away. A part of the last pass makes up for
// what is missing. A radius of 1 or less changes nothing.
class CMultiScaleFilter
{
public:
    CMultiScaleFilter(const EffectSurface& surface, float radius) : CMultiScaleFilter(surface, Levels(surface, radius))
    {
    }

    // Changes the surface's area by what it looks like blurred. `change` gets each row unread, in any order, and fills
    // it. The picture is not copied. False: the painter wants to stop.
    using Change = std::function<void(const EffectRow& row, std::span<const uint32_t> blurred)>;
    static bool ChangeRows(EffectSurface& surface, float radius, const Change& change);

    // Clear pixels give no colour. False: the painter wants to stop.
    bool Blur(EffectSurface& surface);

    std::span<const uint32_t> Row(int v) const; // of the surface's area

private:
    struct Levels {
        int full_passes = 0;
        float last_weight = 0; // 0 to 1

        Levels(const EffectSurface& surface, float radius);
        int Count() const { return full_passes + (last_weight > 0); }
        int Reach() const { return (1 << Count()) - 1; } // of all passes together
        float Weight(int pass) const;
    };
    class RowStream;

    CMultiScaleFilter(const EffectSurface& surface, const Levels& levels);
    static bool ChangeInBands(EffectSurface& surface, const Levels& levels, int height, const Change& change);
    void Pass(int level);
    uint32_t* RowOf(bool image, int v);

    const Levels m_levels;
    Rect m_area;
    const bool m_has_transparency;
    // A pass reads one of them and fills the other.
    EffectCopy m_image;
    std::unique_ptr<uint32_t[]> m_other;
    bool m_image_is_current = true;
};
