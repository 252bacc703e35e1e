#include "tavolin/effects/relief_surface.h"

#include "riplib/picture_database.h"
#include "tavolin/document/picture.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/effect_target.h"

#include <algorithm>
#include <vector>

namespace
{

constexpr uint32_t clear = 0xFFFFFFFF;
constexpr int steps = 3 * 255; // that the channels can tell apart together

int height_of_word(uint32_t word)
{
    return int(word & 0xFFFF);
}

// Of numbers that are not negative.
int rounded_share(int value, int parts, int of)
{
    return int((2 * int64_t(value) * parts + of) / (2 * int64_t(of)));
}

} // namespace

ReliefSurface::ReliefSurface(const EffectTarget& target, EffectSurface& colours, std::atomic<bool>& has_changed)
    : EffectSurface(&target.Document(), target.Area(), target.Whole(), target.Origin()),
      m_target(target),
      m_colours(colours),
      m_has_changed(has_changed),
      m_flat(height_of_word(target.Pixels().depth_plane->GetConstValue())),
      m_lowest(m_flat),
      m_highest(m_flat)
{
    std::vector<uint32_t> words(size_t(rect_width(m_area)));
    for (int v = m_area.top; v < m_area.bottom; ++v) {
        target.Pixels().depth_plane->pb_get(v, m_area.left, int(words.size()), words.data());
        for (const uint32_t word : words) {
            m_lowest = std::min(m_lowest, height_of_word(word));
            m_highest = std::max(m_highest, height_of_word(word));
        }
    }
    m_highest = std::max(m_highest, m_lowest + 1);
}

uint32_t ReliefSurface::ColourOf(int height) const
{
    const int above = std::clamp(height, m_lowest, m_highest) - m_lowest;
    const auto step = uint32_t(rounded_share(above, steps, m_highest - m_lowest));
    return step / 3 << 16 | (step + 1) / 3 << 8 | (step + 2) / 3;
}

int ReliefSurface::HeightOf(uint32_t colour) const
{
    const int step = int((colour >> 16 & 0xFF) + (colour >> 8 & 0xFF) + (colour & 0xFF));
    const int height = m_lowest + rounded_share(step, m_highest - m_lowest, steps);
    return height + (m_flat - height) * int(colour >> 24) / 255;
}

void ReliefSurface::Read(int v, int h, std::span<uint32_t> pixels) const
{
    m_target.Pixels().depth_plane->pb_get(v, h, int(pixels.size()), pixels.data());
    std::ranges::transform(pixels, pixels.begin(), [this](uint32_t word) { return ColourOf(height_of_word(word)); });
    if (!m_colours.HasTransparency())
        return;
    std::vector<uint32_t> colours(pixels.size());
    m_colours.Read(v, h, colours);
    std::ranges::transform(pixels, colours, pixels.begin(),
                           [](uint32_t height, uint32_t colour) { return colour >> 24 == 255 ? clear : height; });
}

void ReliefSurface::Write(int v, int h, std::span<uint32_t> pixels)
{
    std::vector<uint8_t> unselected(pixels.size());
    m_target.ReadUnselected(v, h, unselected);
    std::vector<uint32_t> words(pixels.size());
    const picture_database& plane = m_target.Pixels().depth_plane;
    plane->pb_get(v, h, int(words.size()), words.data());
    for (size_t i = 0; i < words.size(); ++i) {
        const int before = height_of_word(words[i]);
        if (pixels[i] == ColourOf(before))
            continue; // exactly as it was
        const int change = (HeightOf(pixels[i]) - before) * (255 - unselected[i]) / 255;
        words[i] = (words[i] & 0xFFFF0000) | uint32_t(before + change);
        if (change != 0)
            m_has_changed = true;
    }
    plane->pb_put(v, h, int(words.size()), words.data());
}
