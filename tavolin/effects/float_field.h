#pragma once

#include "nxcore/memory/thread_errors.h"
#include "tavolin/effects/surroundings.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <memory>
#include <span>

// One number for each pixel of a rectangle, from 0, black, to 1, white: what effects compute that look at shapes, not
// at colours. Beyond the rectangle its outermost pixels go on. Everything runs on all threads.
class FloatField
{
public:
    explicit FloatField(const Rect& area, float value = 0);
    FloatField(const FloatField& other);
    FloatField(FloatField&&) = default;

    // From the colours of what an effect changes; `value_of(pixel)` gives the number. With so many pixels around it
    // where the picture goes on beyond its edges.
    template <class Value>
    FloatField(const EffectSurface& surface, const Value& value_of, int around = 0);

    const Rect& Area() const { return m_area; }
    int Width() const { return m_area.right - m_area.left; }
    std::span<float> Row(int v) { return {&m_values[Place(v)], size_t(Width())}; }
    std::span<const float> Row(int v) const { return {&m_values[Place(v)], size_t(Width())}; }
    std::span<const float> Row(int v, int h) const { return Row(v).subspan(size_t(h - m_area.left)); } // from there on

    void Blur(float radius); // below 1: nothing

    // Moves every pixel away from its surroundings: by `amount` times the difference of their blur from a middle grey.
    // A radius of 0 does nothing.
    void RaiseLocalContrast(float radius, float amount);

    void FindEdges(float amount); // dark lines on white

    // Whitens pixels above the first threshold whose neighbours are all above the second one.
    void FillSurrounded(float pixel_threshold, float neighbour_threshold);

    void Stretch(float low, float high); // these become 0 and 1

    // How much of each pixel lies where the field is above a threshold, 0 to 255: shapes with smooth edges. From a
    // place on, as many as `coverage` has.
    void ReadCoverage(int v, int h, float threshold, std::span<uint8_t> coverage) const;

private:
    struct Smoothing {
        int full_passes;
        double last_amount;
    };
    Smoothing SmoothingFor(float radius) const;
    void Smooth(const Smoothing& smoothing);
    void SmoothPass(float* columns, int step, float amount);

    template <class Change>
    void ChangeByNeighbours(const Change& change);

    template <class Work>
    void ForEachRow(const Work& work) const;

    // Threads fill it, which is faster than one that does so before them.
    using Values = std::unique_ptr<float[]>;
    static Values NewValues(const Rect& area);

    size_t Place(int v) const { return size_t(v - m_area.top) * size_t(Width()); }

    Rect m_area;
    Values m_values;
};

template <class Value>
FloatField::FloatField(const EffectSurface& surface, const Value& value_of, int around)
    : m_area(area_over_edges(surface, around)), m_values(NewValues(m_area))
{
    constexpr int part = 1024;
    ThreadErrors errors;
#pragma omp parallel for schedule(dynamic, 16)
    for (int v = m_area.top; v < m_area.bottom; ++v)
        errors.Try([&] {
            for (int h = 0; h < Width(); h += part) {
                std::array<uint32_t, part> pixels;
                const size_t count = size_t(std::min(part, Width() - h));
                surface.Read(v, m_area.left + h, {pixels.data(), count});
                std::transform(pixels.begin(), pixels.begin() + count, Row(v).begin() + h, value_of);
            }
        });
    errors.Rethrow();
}

// The luminance of a pixel, as far as shapes are concerned.
constexpr float grey_of(uint32_t pixel)
{
    return float(0.30 / 255 * (pixel >> 16 & 0xFF) + 0.59 / 255 * (pixel >> 8 & 0xFF) + 0.11 / 255 * (pixel & 0xFF));
}

// The same of a pixel of a layer as it looks on white.
constexpr float grey_on_white(uint32_t pixel)
{
    const float grey = grey_of(pixel);
    return grey + (1 - grey) * float(pixel >> 24) / 255;
}
