#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>
#include <vector>

class EffectTarget;
struct picture;

// All of what an effect changes, in small, for dialogs that show more than a part of it.
class TargetMiniature
{
public:
    TargetMiniature(const EffectTarget& target, int width, int height);

    // The largest size within the room that has the target's shape.
    static TargetMiniature Within(const EffectTarget& target, int width, int height);

    int Width() const { return m_width; }
    int Height() const { return m_height; }
    const std::vector<uint32_t>& Pixels() const { return m_pixels; } // 0xTTRRGGBB, TT = 0 opaque

    // How the document looks with these in place of its pixels: what is not selected stays, layers lie on what is below
    // them by their method and opacity. 0x00RRGGBB.
    std::vector<uint32_t> Shown(const std::vector<uint32_t>& changed) const;

private:
    void TakePixels(const EffectTarget& target);
    void TakeBackdrop(const EffectTarget& target);

    const int m_width, m_height;
    const picture* m_layer = nullptr; // whose pixels these are; else null
    std::vector<uint32_t> m_pixels;
    std::vector<uint32_t> m_backdrop;  // below a layer; else empty
    std::vector<uint8_t> m_unselected; // 255: stays
};
