#include "tavolin/effects/surface/target_miniature.h"

#include "bristlon/shared/pixels.h"
#include "nxcore/memory/thread_errors.h"
#include "tavolin/document/compositing/composited_pixels.h"
#include "tavolin/document/compositing/layer_combine.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/effect_target.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace
{

// A few of the pixels that lie below a small one, evenly spaced, stand for all of them.
constexpr int most_samples = 3;

struct Samples {
    std::array<int, most_samples> places;
    int count;
};

Samples samples_below(int index, int count, int first, int length)
{
    const int64_t start = int64_t(index) * length / count,
                  end = std::max(start + 1, int64_t(index + 1) * length / count);
    Samples samples = {{}, int(std::min<int64_t>(end - start, most_samples))};
    for (int i = 0; i < samples.count; ++i)
        samples.places[size_t(i)] = first + int(start + (2 * i + 1) * (end - start) / (2 * samples.count));
    return samples;
}

// Clear pixels have no say in the colour.
class MeanPixel
{
public:
    void Add(uint32_t pixel)
    {
        const uint32_t weight = 255 - (pixel >> 24);
        for (size_t i = 0; i < m_sums.size(); ++i)
            m_sums[i] += weight * (pixel >> (16 - 8 * i) & 0xFF);
        m_weight += weight;
        ++m_count;
    }

    uint32_t Value() const
    {
        if (m_weight == 0)
            return 0xFF000000;
        uint32_t pixel = 255 - m_weight / m_count;
        for (const uint32_t sum : m_sums)
            pixel = pixel << 8 | sum / m_weight;
        return pixel;
    }

private:
    std::array<uint32_t, 3> m_sums = {};
    uint32_t m_weight = 0, m_count = 0;
};

} // namespace

TargetMiniature::TargetMiniature(const EffectTarget& target, int width, int height)
    : m_width(std::max(width, 1)),
      m_height(std::max(height, 1)),
      m_pixels(size_t(m_width) * size_t(m_height)),
      m_unselected(m_pixels.size())
{
    TakePixels(target);
    if (target.HasTransparency()) {
        m_layer = &target.Pixels();
        TakeBackdrop(target);
    }
}

TargetMiniature TargetMiniature::Within(const EffectTarget& target, int width, int height)
{
    const double across = rect_width(target.Area()), down = rect_height(target.Area());
    const double scale = std::min(width / across, height / down);
    return {target, int(std::lround(across * scale)), int(std::lround(down * scale))};
}

void TargetMiniature::TakePixels(const EffectTarget& target)
{
    const Rect& area = target.Area();
    ThreadErrors errors;
#pragma omp parallel for schedule(dynamic, 4)
    for (int v = 0; v < m_height; ++v)
        errors.Try([&] {
            const Samples rows = samples_below(v, m_height, area.top, rect_height(area));
            std::vector<MeanPixel> means(static_cast<size_t>(m_width));
            std::vector<uint32_t> pixels(size_t(rect_width(area)));
            std::vector<uint8_t> unselected(pixels.size());
            for (int i = 0; i < rows.count; ++i) {
                target.Read(rows.places[size_t(i)], area.left, pixels);
                for (int h = 0; h < m_width; ++h) {
                    const Samples columns = samples_below(h, m_width, 0, rect_width(area));
                    for (int k = 0; k < columns.count; ++k)
                        means[size_t(h)].Add(pixels[size_t(columns.places[size_t(k)])]);
                }
            }
            target.ReadUnselected(rows.places[0], area.left, unselected);
            for (int h = 0; h < m_width; ++h) {
                const size_t at = size_t(v) * size_t(m_width) + size_t(h);
                m_pixels[at] = means[size_t(h)].Value();
                m_unselected[at] = unselected[size_t(samples_below(h, m_width, 0, rect_width(area)).places[0])];
            }
        });
    errors.Rethrow();
}

void TargetMiniature::TakeBackdrop(const EffectTarget& target)
{
    const Rect& area = target.Area();
    const Point origin = target.Origin();
    m_backdrop.resize(m_pixels.size());
    for (int v = 0; v < m_height; ++v)
        for (int h = 0; h < m_width; ++h)
            m_backdrop[size_t(v) * size_t(m_width) + size_t(h)] = get_composited_pixel_below(
                &target.Document(), &target.Pixels(),
                samples_below(h, m_width, area.left, rect_width(area)).places[0] + origin.h,
                samples_below(v, m_height, area.top, rect_height(area)).places[0] + origin.v);
}

std::vector<uint32_t> TargetMiniature::Shown(const std::vector<uint32_t>& changed) const
{
    constexpr uint32_t colour_bits = 0xFFFFFF;
    std::vector<uint32_t> shown(m_pixels.size());
    const auto mixed = [](uint32_t pixel, uint32_t other, uint8_t part) {
        return blend_pixels(pixel, other, uint16_t(part * 257));
    };
    for (size_t i = 0; i < shown.size(); ++i)
        shown[i] = mixed(changed[i], m_pixels[i], m_unselected[i]) & colour_bits;
    if (!m_layer)
        return shown;
    std::ranges::transform(shown, m_pixels, shown.begin(),
                           [](uint32_t colour, uint32_t pixel) { return colour | (pixel & ~colour_bits); });
    std::vector<uint32_t> combined = m_backdrop;
    const PaintCombiner combiner = layer_float_combine_setup(m_layer, false);
    for (int v = 0; v < m_height; ++v) {
        const size_t row = size_t(v) * size_t(m_width);
        combiner.Lay(&combined[row], &shown[row], m_width, {int16_t(v), 0});
    }
    std::ranges::transform(combined, combined.begin(), [](uint32_t pixel) { return pixel & colour_bits; });
    return combined;
}
