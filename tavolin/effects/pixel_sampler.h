#pragma once

#include "tavolin/effects/effect_surface.h"

#include <cstdint>

// Reads anywhere between the pixels of a copy, for effects that move them. A pixel covers the places from its column or
// row up to the next one. Beyond the copy its outermost pixels go on; clear pixels bring no colour.
class PixelSampler
{
public:
    explicit PixelSampler(const EffectCopy& copy) : m_copy(copy) {}

    uint32_t Nearest(double x, double y) const;
    uint32_t Between(double x, double y) const; // of the four pixels around

private:
    const EffectCopy& m_copy;
};

// The mean of several pixels; each counts as far as it is opaque.
class PixelMean
{
public:
    void Add(uint32_t pixel, uint32_t weight = 1)
    {
        const uint32_t opacity = (255 - (pixel >> 24)) * weight;
        m_red += (pixel >> 16 & 0xFF) * opacity;
        m_green += (pixel >> 8 & 0xFF) * opacity;
        m_blue += (pixel & 0xFF) * opacity;
        m_opacity += opacity;
        m_weight += weight;
    }
    uint32_t Colour() const;

private:
    uint64_t m_red = 0, m_green = 0, m_blue = 0, m_opacity = 0, m_weight = 0;
};
