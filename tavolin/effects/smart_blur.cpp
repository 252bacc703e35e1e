#include "tavolin/effects/smart_blur.h"

#include "bristlon/shared/pixels.h"
#include "nxcore/memory/thread_errors.h"
#include "platform/drawing/vectors.h"
#include "tavolin/effects/float_field.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace
{

// Video luminance, from 0 to 219.
constexpr float luma_of(uint32_t pixel)
{
    constexpr float part = 1.0f / 255;
    return 65.481f * (float(red_of(pixel)) * part) + 128.553f * (float(green_of(pixel)) * part) +
           24.966f * (float(blue_of(pixel)) * part);
}

uint32_t with_luma(uint32_t pixel, float luma)
{
    constexpr float part = 1.0f / 255;
    const float red = float(red_of(pixel)) * part, green = float(green_of(pixel)) * part,
                blue = float(blue_of(pixel)) * part;
    const float to_blue = 112 * blue - 37.797f * red - 74.203f * green;
    const float to_red = 112 * red - 93.786f * green - 18.214f * blue;
    const float light = luma * 0.00456621f;
    const auto level = [](float value) { return std::clamp(int(std::lrintf(255 * value)), 0, 255); };
    return (pixel & 0xFF000000) | pack_pixel(0, level(light + 0.00625893f * to_red),
                                             level(light - 0.00153632f * to_blue - 0.00318811f * to_red),
                                             level(light + 0.00791071f * to_blue));
}

// Slopes along a row. At its ends there is a neighbour on one side only.
[[FOR_WIDE_VECTORS]] void differentiate(const float* __restrict values, float* __restrict slopes, int count)
{
    const int last = count - 1;
    slopes[0] = values[std::min(1, last)] - values[0];
#pragma omp simd
    for (int h = 1; h < last; ++h)
        slopes[h] = 0.5f * (values[h + 1] - values[h - 1]);
    if (last > 0)
        slopes[last] = values[last] - values[last - 1];
}

[[FOR_WIDE_VECTORS]] void normalize_gradient(float* __restrict across, float* __restrict down, int count)
{
#pragma omp simd
    for (int h = 0; h < count; ++h) {
        const float square = across[h] * across[h] + down[h] * down[h];
        const float weight = square > 0 ? 1 / (std::sqrt(square) + 0.000001f) : 1;
        across[h] *= weight;
        down[h] *= weight;
    }
}

// Brightness that flows from pixel to pixel, so that edges stay where they are and all between them levels out.
class LumaFlow
{
public:
    explicit LumaFlow(const EffectSurface& surface)
        : m_luma(surface, luma_of), m_across(m_luma.Area()), m_down(m_luma.Area())
    {
    }

    const FloatField& Luma() const { return m_luma; }

    void Step(float time)
    {
        const Rect& area = m_luma.Area();
        const int width = m_luma.Width();
#pragma omp parallel for schedule(dynamic, 16)
        for (int v = area.top; v < area.bottom; ++v) {
            float* const across = m_across.Row(v).data();
            float* const down = m_down.Row(v).data();
            differentiate(m_luma.Row(v).data(), across, width);
            DifferentiateDown(m_luma, v, down);
            normalize_gradient(across, down, width);
        }
        ThreadErrors errors;
#pragma omp parallel
        {
            std::vector<float> bend_across, bend_down;
            errors.Try([&] {
                bend_across.resize(m_luma.Row(area.top).size());
                bend_down.resize(bend_across.size());
            });
#pragma omp for schedule(dynamic, 16)
            for (int v = area.top; v < area.bottom; ++v)
                errors.Try([&] {
                    differentiate(m_across.Row(v).data(), bend_across.data(), width);
                    DifferentiateDown(m_down, v, bend_down.data());
                    const std::span<float> luma = m_luma.Row(v);
                    for (size_t h = 0; h < luma.size(); ++h)
                        luma[h] += time * (bend_across[h] + bend_down[h]);
                });
        }
        errors.Rethrow();
    }

private:
    static void DifferentiateDown(const FloatField& field, int v, float* slopes)
    {
        const int above = std::max<int>(v - 1, field.Area().top), below = std::min(v + 1, field.Area().bottom - 1);
        const float part = below - above == 2 ? 0.5f : 1.0f;
        std::ranges::transform(field.Row(below), field.Row(above), slopes,
                               [part](float lower, float upper) { return part * (lower - upper); });
    }

    FloatField m_luma, m_across, m_down;
};

} // namespace

EffectWork smart_blur(const float& amount)
{
    return [&amount](EffectSurface& surface) {
        const float time = 32 * std::clamp(amount, 0.0f, 100.0f);
        const int steps = std::max(4, int(std::ceil(time)));
        LumaFlow flow(surface);
        for (int step = 0; step < steps; ++step) {
            if (!surface.Progress(float(step) / float(steps + 1)))
                return false;
            flow.Step(time / float(steps));
        }
        return change_rows(surface, [&](const EffectRow& row) {
            std::ranges::transform(row.pixels, flow.Luma().Row(row.v), row.pixels.begin(), with_luma);
        });
    };
}
