#pragma once

#include "tavolin/effects/effect_surface.h"

#include <atomic>

class EffectTarget;

// The heights of thick paint for effects that move colours. The channels of a pixel add up to its height: each of them
// can be mixed with those of other pixels by itself. Where there is no paint it is clear, and what an effect leaves
// clear becomes flat.
class ReliefSurface : public EffectSurface
{
public:
    // Its progress is the first half of that of the colours. `has_changed` becomes true with the first other height.
    // All outlive it.
    ReliefSurface(const EffectTarget& target, EffectSurface& colours, std::atomic<bool>& has_changed);

    void Read(int v, int h, std::span<uint32_t> pixels) const override;
    void Write(int v, int h, std::span<uint32_t> pixels) override;
    bool Progress(float fraction) override { return m_colours.Progress(fraction / 2); }
    bool IsPreview() const override { return false; }
    bool HasTransparency() const override { return true; }

private:
    uint32_t ColourOf(int height) const;
    int HeightOf(uint32_t colour) const;

    const EffectTarget& m_target;
    EffectSurface& m_colours;
    std::atomic<bool>& m_has_changed;
    const int m_flat;
    int m_lowest, m_highest; // in the area
};
