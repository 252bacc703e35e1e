#include "tavolin/effects/multi_scale_filter.h"

#include "bristlon/shared/pixels.h"
#include "nxcore/memory/thread_errors.h"
#include "platform/drawing/vectors.h"
#include "tavolin/document/rects.h"
#include "tavolin/effects/surroundings.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <omp.h>
#include <optional>
#include <vector>

namespace
{

constexpr uint32_t clear = 0xFF000000;

// Three rows of pixels that mix, and the row that they make.
struct Taps {
    const uint32_t *before, *here, *after;
    uint32_t* made;
    size_t count;
};

[[FOR_WIDE_VECTORS]] void smooth_bytes(const uint8_t* before, const uint8_t* here, const uint8_t* after, uint8_t* made,
                                       size_t count)
{
#pragma omp simd
    for (size_t i = 0; i < count; ++i)
        made[i] = uint8_t((before[i] + 2 * here[i] + after[i] + 2) >> 2);
}

void smooth(const Taps& taps)
{
    const auto bytes = [](const uint32_t* pixels) { return reinterpret_cast<const uint8_t*>(pixels); };
    smooth_bytes(bytes(taps.before), bytes(taps.here), bytes(taps.after), reinterpret_cast<uint8_t*>(taps.made),
                 taps.count * sizeof(uint32_t));
}

constexpr int most_opacity = 4 * 255;

uint32_t mix_by_opacity(uint32_t before, uint32_t here, uint32_t after)
{
    const int a = 255 - int(after >> 24), b = 2 * (255 - int(here >> 24)), c = 255 - int(before >> 24);
    const int opacity = a + b + c;
    const float whole = float(std::max(opacity, 1));
    const auto mean = [=](int shift) {
        const int sum =
            int(before >> shift & 0xFF) * c + int(here >> shift & 0xFF) * b + int(after >> shift & 0xFF) * a;
        return uint32_t(int(float(sum + opacity / 2) / whole)) << shift; // exact for such numbers
    };
    return uint32_t(most_opacity - opacity + 2) / 4 << 24 | mean(16) | mean(8) | mean(0);
}

[[FOR_WIDE_VECTORS]] void smooth_by_opacity(const Taps& taps)
{
#pragma omp simd
    for (size_t i = 0; i < taps.count; ++i)
        taps.made[i] = mix_by_opacity(taps.before[i], taps.here[i], taps.after[i]);
}

int part_of_way(int from, int to, int32_t weight)
{
    return from + (((to - from) * weight + 0x8000) >> 16);
}

[[FOR_WIDE_VECTORS]] void blend_bytes(uint8_t* pixels, const uint8_t* smoothed, size_t count, int32_t weight)
{
#pragma omp simd
    for (size_t i = 0; i < count; ++i)
        pixels[i] = uint8_t(pixels[i] + (((smoothed[i] - pixels[i]) * weight + 0x8000) >> 16));
}

// What is clear on one side takes the colour of the other.
uint32_t blend_by_opacity(uint32_t pixel, uint32_t smoothed, int32_t weight)
{
    const int transparency = part_of_way(int(pixel >> 24), int(smoothed >> 24), weight);
    const uint32_t from = pixel >= clear ? smoothed : pixel, to = smoothed >= clear ? pixel : smoothed;
    const uint32_t colour =
        change_colors(from, to, [=](int own, int other) { return part_of_way(own, other, weight); });
    return transparency == 255 ? clear : uint32_t(transparency) << 24 | colour;
}

[[FOR_WIDE_VECTORS]] void blend_pixels_by_opacity(const uint32_t* pixels, const uint32_t* smoothed, uint32_t* made,
                                                  size_t count, int32_t weight)
{
#pragma omp simd
    for (size_t i = 0; i < count; ++i)
        made[i] = blend_by_opacity(pixels[i], smoothed[i], weight);
}

constexpr int32_t whole_way = 0x10000;

// A pass of the filter: a row mixes with one above and one below it, and then within itself.
class RowPass
{
public:
    RowPass(int step, float weight, bool has_transparency, size_t width)
        : m_margin(size_t(step)),
          m_way(int32_t(weight * whole_way + 0.5f)),
          m_has_transparency(has_transparency),
          m_line(width + 2 * m_margin),
          m_smoothed(m_way == whole_way ? 0 : width)
    {
    }

    void Make(const uint32_t* above, const uint32_t* row, const uint32_t* below, uint32_t* made)
    {
        const size_t width = m_line.size() - 2 * m_margin;
        const auto mix = m_has_transparency ? smooth_by_opacity : smooth;
        uint32_t* const middle = m_line.data() + m_margin;
        mix(Taps{above, row, below, middle, width});
        std::fill_n(m_line.begin(), m_margin, middle[0]);
        std::fill_n(m_line.end() - ptrdiff_t(m_margin), m_margin, middle[width - 1]);
        uint32_t* const mixed = m_way == whole_way ? made : m_smoothed.data();
        mix(Taps{m_line.data(), middle, middle + m_margin, mixed, width});
        if (m_way != whole_way)
            GoPartOfWay(row, made, width);
    }

private:
    void GoPartOfWay(const uint32_t* row, uint32_t* made, size_t width) const
    {
        if (m_has_transparency) {
            blend_pixels_by_opacity(row, m_smoothed.data(), made, width, m_way);
            return;
        }
        std::copy_n(row, width, made);
        blend_bytes(reinterpret_cast<uint8_t*>(made), reinterpret_cast<const uint8_t*>(m_smoothed.data()),
                    width * sizeof(uint32_t), m_way);
    }

    const size_t m_margin;
    const int32_t m_way;
    const bool m_has_transparency;
    std::vector<uint32_t> m_line, m_smoothed;
};

// Some rows of a surface whose other rows may be changed already: what these were is in the copies.
class BandSurface : public EffectSurface
{
public:
    BandSurface(const EffectSurface& all, const Rect& band, const EffectCopy* above, const EffectCopy* below)
        : EffectSurface(all.Document(), band, all.Whole(), all.Origin()), m_all(all), m_above(above), m_below(below)
    {
    }

    void Read(int v, int h, std::span<uint32_t> pixels) const override
    {
        const EffectCopy* const kept = v < Area().top ? m_above : v >= Area().bottom ? m_below : nullptr;
        if (kept)
            std::copy_n(kept->Row(v) + (h - kept->Bounds().left), pixels.size(), pixels.begin());
        else
            m_all.Read(v, h, pixels);
    }
    void Write(int, int, std::span<uint32_t>) override {}
    bool Progress(float) override { return true; }
    bool IsPreview() const override { return m_all.IsPreview(); }
    bool HasTransparency() const override { return m_all.HasTransparency(); }

private:
    const EffectSurface& m_all;
    const EffectCopy *m_above, *m_below;
};

} // namespace

// The widest pass reaches half of the blurred pixels' smaller side.
CMultiScaleFilter::Levels::Levels(const EffectSurface& surface, float radius)
{
    if (!(radius > 1))
        return;
    const Rect blurred = common_rect(with_margin(surface.Area(), int(std::min(radius, 32767.0f))), surface.Whole());
    const int smaller_side = std::min(rect_width(blurred), rect_height(blurred));
    if (smaller_side < 2)
        return;
    const float doublings = std::log2(radius);
    full_passes = std::min(int(doublings), int(std::bit_width(unsigned(smaller_side / 2))) - 1);
    last_weight = std::min(doublings - float(full_passes), 1.0f);
}

float CMultiScaleFilter::Levels::Weight(int pass) const
{
    return pass < full_passes ? 1 : last_weight;
}

// Blurred rows of a part of a surface, from the top to the bottom. All passes go on together: each keeps only the rows
// that the next one still mixes.
class CMultiScaleFilter::RowStream
{
public:
    RowStream(const EffectSurface& surface, const Levels& levels)
        : m_levels(levels),
          m_columns(common_rect(with_margin(surface.Area(), levels.Reach()), surface.Whole())),
          m_has_transparency(surface.HasTransparency())
    {
        for (int pass = 0; pass < levels.Count(); ++pass)
            m_passes.emplace_back(1 << pass, levels.Weight(pass), m_has_transparency, Width());
        for (int made = 0; made <= levels.Count(); ++made) {
            const int rows = made < levels.Count() ? 2 * (1 << made) + 1 : 1;
            m_kept.push_back({rows, 0, std::make_unique_for_overwrite<uint32_t[]>(size_t(rows) * Width())});
        }
    }

    // Another part, with the same columns.
    void Begin(const EffectSurface& part)
    {
        m_part = &part;
        for (int made = 0; made <= m_levels.Count(); ++made) {
            const int ahead = m_levels.Reach() - ((1 << made) - 1); // what later passes reach
            m_kept[size_t(made)].next = std::max<int>(part.Area().top - ahead, part.Whole().top);
        }
    }

    // The next one.
    std::span<const uint32_t> Row(int v)
    {
        return {RowAfter(m_levels.Count(), v) + (m_part->Area().left - m_columns.left),
                size_t(rect_width(m_part->Area()))};
    }

private:
    struct Kept {
        int rows, next;
        std::unique_ptr<uint32_t[]> pixels;
    };

    size_t Width() const { return size_t(rect_width(m_columns)); }
    uint32_t* Place(int passes, int v) const
    {
        const Kept& kept = m_kept[size_t(passes)];
        return &kept.pixels[size_t((v - m_part->Whole().top) % kept.rows) * Width()];
    }

    const uint32_t* RowAfter(int passes, int v)
    {
        for (int& next = m_kept[size_t(passes)].next; next <= v; ++next)
            Make(passes, next);
        return Place(passes, v);
    }

    void Make(int passes, int v)
    {
        if (passes == 0)
            return m_part->Read(v, m_columns.left, {Place(0, v), Width()});
        const int before = passes - 1, step = 1 << before;
        const int top = m_part->Whole().top, last = m_part->Whole().bottom - 1;
        RowAfter(before, std::min(v + step, last));
        const auto mixed = [&](int row) { return Place(before, std::clamp(row, top, last)); };
        m_passes[size_t(before)].Make(mixed(v - step), mixed(v), mixed(v + step), Place(passes, v));
    }

    const Levels m_levels;
    const Rect m_columns;
    const bool m_has_transparency;
    std::vector<RowPass> m_passes;
    std::vector<Kept> m_kept; // by the number of passes that made them
    const EffectSurface* m_part = nullptr;
};

CMultiScaleFilter::CMultiScaleFilter(const EffectSurface& surface, const Levels& levels)
    : m_levels(levels),
      m_area(surface.Area()),
      m_has_transparency(surface.HasTransparency()),
      m_image(surface, m_levels.Reach()),
      m_other(
          std::make_unique_for_overwrite<uint32_t[]>(size_t(m_image.Width()) * size_t(rect_height(m_image.Bounds()))))
{
}

bool CMultiScaleFilter::Blur(EffectSurface& surface)
{
    const int count = m_levels.Count();
    for (int pass = 0; pass < count; ++pass) {
        if (!surface.Progress(float(pass) / float(count + 1)))
            return false;
        Pass(pass);
    }
    return true;
}

bool CMultiScaleFilter::ChangeRows(EffectSurface& surface, float radius, const Change& change)
{
    const Levels levels(surface, radius);
    const int height = rect_height(surface.Area()), reach = levels.Reach();
    // What lies around the borders of bands is blurred twice, but all threads need one.
    constexpr int least_rows = 64, rows_by_reach = 8, least_by_reach = 2;
    const int share = std::max(height / omp_get_max_threads(), least_by_reach * reach);
    const int band = std::max(least_rows, std::min(rows_by_reach * reach, share));
    if (band < height && !is_in_pattern(surface)) // whose rows mix with others farther away
        return ChangeInBands(surface, levels, band, change);
    CMultiScaleFilter filter(surface, levels);
    return filter.Blur(surface) && make_rows(surface, [&](const EffectRow& row) { change(row, filter.Row(row.v)); });
}

// What lies around the borders between bands has to be kept as it was.
bool CMultiScaleFilter::ChangeInBands(EffectSurface& surface, const Levels& levels, int height, const Change& change)
{
    const Rect area = surface.Area();
    const int reach = levels.Reach(), count = (rect_height(area) + height - 1) / height;
    std::vector<EffectCopy> borders; // above each band but the first
    for (int band = 1; band < count; ++band) {
        const int16_t border = int16_t(area.top + band * height);
        borders.emplace_back(surface, with_margin({border, area.left, border, area.right}, reach));
    }
    std::vector<std::unique_ptr<RowStream>> streams(static_cast<size_t>(omp_get_max_threads()));
    const auto change_band = [&](int band) {
        const int top = area.top + band * height, bottom = std::min<int>(top + height, area.bottom);
        const BandSurface part(surface, {int16_t(top), area.left, int16_t(bottom), area.right},
                               band > 0 ? &borders[size_t(band - 1)] : nullptr,
                               band + 1 < count ? &borders[size_t(band)] : nullptr);
        std::unique_ptr<RowStream>& blurred = streams[size_t(omp_get_thread_num())];
        if (!blurred)
            blurred = std::make_unique<RowStream>(part, levels);
        blurred->Begin(part);
        std::vector<uint32_t> pixels(size_t(rect_width(area)));
        for (int v = top; v < bottom; ++v) {
            change({v, area.left, pixels}, blurred->Row(v));
            surface.Write(v, area.left, pixels);
        }
    };
    const int at_once = 2 * omp_get_max_threads();
    for (int first = 0; first < count; first += at_once) {
        if (!surface.Progress(float(first) / float(count)))
            return false;
        ThreadErrors errors;
#pragma omp parallel for schedule(dynamic)
        for (int band = first; band < std::min(first + at_once, count); ++band)
            errors.Try([&] { change_band(band); });
        errors.Rethrow();
    }
    return true;
}

std::span<const uint32_t> CMultiScaleFilter::Row(int v) const
{
    const uint32_t* const row = const_cast<CMultiScaleFilter*>(this)->RowOf(m_image_is_current, v);
    return {row + (m_area.left - m_image.Bounds().left), size_t(rect_width(m_area))};
}

uint32_t* CMultiScaleFilter::RowOf(bool image, int v)
{
    return image ? m_image.Row(v) : &m_other[size_t(v - m_image.Bounds().top) * size_t(m_image.Width())];
}

void CMultiScaleFilter::Pass(int level)
{
    const int step = 1 << level;
    const size_t width = size_t(m_image.Width());
    const int top = m_image.Bounds().top, last = m_image.Bounds().bottom - 1;
    const auto row = [&](int v) { return RowOf(m_image_is_current, std::clamp(v, top, last)); };
    ThreadErrors errors;
#pragma omp parallel
    {
        std::optional<RowPass> pass;
        errors.Try([&] { pass.emplace(step, m_levels.Weight(level), m_has_transparency, width); });
#pragma omp for schedule(dynamic, 16)
        for (int v = top; v <= last; ++v)
            errors.Try([&] { pass->Make(row(v - step), row(v), row(v + step), RowOf(!m_image_is_current, v)); });
    }
    errors.Rethrow();
    m_image_is_current = !m_image_is_current;
}
