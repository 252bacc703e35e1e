#pragma once

#include "tavolin/document/owned_cruiser.h"
#include "tavolin/effects/effect_run.h"

#include <cstdint>
#include <span>

struct layer;

// What steps of plug-ins are called.
inline constexpr EffectName plugin_effect_name = {287, 24};

// Scripts cannot do again what a plug-in did to pixels. The painter's own recordings bring them; where they don't,
// playing only makes a step of Undo.
class BroughtEffect
{
public:
    explicit BroughtEffect(const EffectSurface& surface); // as it is

    // What the plug-in writes, before it is mixed with what is not selected.
    void Write(int v, int h, std::span<const uint32_t> pixels);

    void Record() const; // once it is done

private:
    const Rect m_area;
    OwnedCruiser<layer> m_pixels; // null: no memory
};
