#include "tavolin/effects/small_picture.h"

#include "nxcore/memory/thread_errors.h"
#include "platform/drawing/graphics.h"
#include "tavolin/colour/document_colours.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/effect_target.h"

#include "bristlon/shared/pixels.h"

#include <algorithm>
#include <array>

namespace
{

constexpr uint32_t white = 0xFFFFFF;

// As large as there is room, in the middle.
Rect fitted(const Rect& room, int width, int height)
{
    const int most_width = rect_width(room), most_height = rect_height(room);
    const int across = std::clamp((most_height * width + height / 2) / height, 1, most_width);
    const int down = std::clamp((most_width * height + width / 2) / width, 1, most_height);
    const int left = room.left + (most_width - across) / 2, top = room.top + (most_height - down) / 2;
    return {int16_t(top), int16_t(left), int16_t(top + down), int16_t(left + across)};
}

} // namespace

SmallPicture::SmallPicture(const EffectTarget& target, const Rect& item, Shape shape)
    : m_document(target.Document()),
      m_place(shape == Shape::Kept ? fitted(item, rect_width(target.Area()), rect_height(target.Area())) : item)
{
    constexpr int reserve = 2; // what an effect enlarges still has details
    const Rect& area = target.Area();
    m_width = std::min(rect_width(area), reserve * rect_width(m_place));
    m_height = std::min(rect_height(area), reserve * rect_height(m_place));
    m_pixels.resize(size_t(m_width) * size_t(m_height));
    m_unselected.resize(m_pixels.size());
    ThreadErrors errors;
#pragma omp parallel for schedule(dynamic, 4)
    for (int v = 0; v < m_height; ++v)
        errors.Try([&] {
            std::vector<uint32_t> row(size_t(rect_width(area)));
            std::vector<std::array<uint32_t, 4>> sums(size_t(m_width), {0, 0, 0, 0});
            const int first = v * rect_height(area) / m_height, last = (v + 1) * rect_height(area) / m_height;
            for (int from = first; from < last; ++from) {
                target.Read(area.top + from, area.left, row);
                for (size_t h = 0; h < row.size(); ++h) {
                    const OverWhite seen = split_pixel_over_white(row[h]);
                    std::array<uint32_t, 4>& sum = sums[h * size_t(m_width) / row.size()];
                    sum[0] += uint32_t(seen.red);
                    sum[1] += uint32_t(seen.green);
                    sum[2] += uint32_t(seen.blue);
                    ++sum[3];
                }
            }
            std::vector<uint8_t> unselected(row.size());
            target.ReadUnselected(area.top + (first + last) / 2, area.left, unselected);
            for (int h = 0; h < m_width; ++h)
                m_unselected[size_t(v) * size_t(m_width) + size_t(h)] =
                    unselected[(2 * size_t(h) + 1) * row.size() / (2 * size_t(m_width))];
            std::ranges::transform(sums, &m_pixels[size_t(v) * size_t(m_width)],
                                   [](const std::array<uint32_t, 4>& sum) {
                                       return sum[0] / sum[3] << 16 | sum[1] / sum[3] << 8 | sum[2] / sum[3];
                                   });
        });
    errors.Rethrow();
}

uint32_t SmallPicture::ColourAt(PlanePoint place) const
{
    if (!(place.x >= 0 && place.x < 1 && place.y >= 0 && place.y < 1))
        return white;
    return m_pixels[IndexOf(place)];
}

size_t SmallPicture::IndexOf(PlanePoint place) const
{
    return size_t(place.y * m_height) * size_t(m_width) + size_t(place.x * m_width);
}

void SmallPicture::Draw(Graphics& graphics, const std::function<PlanePoint(PlanePoint place)>& source_of) const
{
    // Four places for each pixel, so that edges stay smooth.
    constexpr double parts[] = {0.25, 0.75};
    const int width = rect_width(m_place), height = rect_height(m_place);
    std::vector<uint32_t> pixels(size_t(width) * size_t(height));
    ThreadErrors errors;
#pragma omp parallel for schedule(dynamic, 4)
    for (int v = 0; v < height; ++v)
        errors.Try([&] {
            for (int h = 0; h < width; ++h) {
                std::array<uint32_t, 3> sum = {2, 2, 2};
                for (const double down : parts)
                    for (const double across : parts) {
                        const PlanePoint place = {(h + across) / width, (v + down) / height};
                        const size_t here = IndexOf(place);
                        const uint32_t changed = ColourAt(source_of ? source_of(place) : place);
                        const uint32_t colour =
                            blend_pixels(changed, m_pixels[here], uint16_t(m_unselected[here] * 257));
                        for (int channel = 0; channel < 3; ++channel)
                            sum[size_t(channel)] += colour >> 8 * channel & 0xFF;
                    }
                pixels[size_t(v) * size_t(width) + size_t(h)] = sum[2] / 4 << 16 | sum[1] / 4 << 8 | sum[0] / 4;
            }
        });
    errors.Rethrow();
    translate_for_screen(m_document, pixels);
    graphics.CopyPixels(m_place.left, m_place.top, width, height, pixels.data(), width);
}
