#include "tavolin/effects/surroundings.h"

#include "bristlon/shared/fixed_math.h"
#include "nxcore/memory/thread_errors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/pixels/picture_sampling.h"
#include "tavolin/document/pixels/picture_wrap.h"
#include "tavolin/document/rects.h"

#include <algorithm>
#include <atomic>
#include <vector>

namespace
{

constexpr uint32_t clear = 0xFFFFFFFF, white = 0xFFFFFF;
constexpr int seen_of_layer = 256, seen_of_pattern = 1024; // beyond an edge of the picture

// A row of pixels before an area, within it and behind it.
struct RowParts {
    std::span<uint32_t> before, within, behind;

    RowParts(const Rect& area, int v, int h, std::span<uint32_t> pixels)
    {
        const int count = int(pixels.size());
        const bool is_apart = v < area.top || v >= area.bottom;
        const int first = is_apart ? count : std::clamp(area.left - h, 0, count);
        const int end = is_apart ? count : std::clamp(area.right - h, first, count);
        before = pixels.first(size_t(first));
        within = pixels.subspan(size_t(first), size_t(end - first));
        behind = pixels.subspan(size_t(end));
    }
};

// Beyond its whole there is nothing.
void read_held(const EffectSurface& surface, int v, int h, std::span<uint32_t> pixels)
{
    const RowParts parts(surface.Whole(), v, h, pixels);
    const uint32_t nothing = surface.HasTransparency() ? clear : white;
    std::ranges::fill(parts.before, nothing);
    std::ranges::fill(parts.behind, nothing);
    if (!parts.within.empty())
        surface.Read(v, h + int(parts.before.size()), parts.within);
}

bool holds_paint(const EffectSurface& surface, const Rect& part)
{
    if (is_empty_rect(part))
        return false;
    std::atomic<bool> is_found = false;
    ThreadErrors errors;
#pragma omp parallel for schedule(dynamic, 16)
    for (int v = part.top; v < part.bottom; ++v)
        errors.Try([&] {
            if (is_found)
                return;
            std::vector<uint32_t> pixels(size_t(rect_width(part)));
            surface.Read(v, part.left, pixels);
            if (std::ranges::any_of(pixels, [](uint32_t pixel) { return pixel >> 24 != 255; }))
                is_found = true;
        });
    errors.Rethrow();
    return is_found;
}

// The picture with some room beyond its edges, but for those that alone cut off what a layer holds.
Rect picture_with_room(const EffectSurface& layer, int room)
{
    const Rect picture = picture_in(layer), held = common_rect(layer.Whole(), with_margin(picture, seen_of_layer));
    const auto cuts_off = [&](const Rect& edge, const Rect& beyond) {
        return holds_paint(layer, common_rect(edge, held)) && !holds_paint(layer, common_rect(beyond, held));
    };
    const auto [top, left, bottom, right] = picture;
    Rect wide = with_margin(picture, room);
    if (cuts_off({top, left, to_short(top + 1), right}, {held.top, held.left, top, held.right}))
        wide.top = top;
    if (cuts_off({top, left, bottom, to_short(left + 1)}, {held.top, held.left, held.bottom, left}))
        wide.left = left;
    if (cuts_off({to_short(bottom - 1), left, bottom, right}, {bottom, held.left, held.bottom, held.right}))
        wide.bottom = bottom;
    if (cuts_off({top, to_short(right - 1), bottom, right}, {held.top, right, held.bottom, held.right}))
        wide.right = right;
    return wide;
}

// The picture, and what a layer holds beyond its edges as long as that is about as dense as at the edge.
Rect picture_with_crossing_paint(const EffectSurface& layer)
{
    constexpr int step = 8;
    const Rect picture = picture_in(layer), held = common_rect(layer.Whole(), with_margin(picture, seen_of_layer));
    const auto paint_in = [&](const Rect& strip) {
        int64_t opacity = 0;
        const Rect part = common_rect(strip, held);
        std::vector<uint32_t> row(size_t(std::max(rect_width(part), 0)));
        for (int v = part.top; v < part.bottom && !row.empty(); ++v) {
            layer.Read(v, part.left, row);
            for (const uint32_t pixel : row)
                opacity += 255 - (pixel >> 24);
        }
        return opacity;
    };
    const auto reach = [&](const Rect& edge, int across, int down) {
        const int64_t least = paint_in(edge) * 7 / 8;
        int far = 0;
        while (least > 0 && far < seen_of_layer &&
               paint_in(moved_rect(edge, across * (far + step), down * (far + step))) >= least)
            far += step;
        return far;
    };
    const auto [top, left, bottom, right] = picture;
    return {to_short(top - reach({top, left, to_short(top + step), right}, 0, -1)),
            to_short(left - reach({top, left, bottom, to_short(left + step)}, -1, 0)),
            to_short(bottom + reach({to_short(bottom - step), left, bottom, right}, 0, 1)),
            to_short(right + reach({top, to_short(right - step), bottom, right}, 1, 0))};
}

Rect seen_whole(const EffectSurface& surface, Edges edges)
{
    if (edges == Edges::Repeated || is_in_pattern(surface))
        return with_margin(picture_in(surface), seen_of_pattern);
    return surface.HasTransparency() ? picture_with_room(surface, seen_of_layer) : picture_in(surface);
}

// As `for_each_repeated_run`, for pictures that are no patterns, too: they repeat side by side.
void for_each_piece(const EffectSurface& surface, int v, int h, int count, const UseRun& use)
{
    const Rect picture = picture_in(surface);
    const int height = rect_height(picture), width = rect_width(picture);
    for (int done = 0; done < count;) {
        int x = h + done - picture.left, y = v - picture.top;
        if (is_in_pattern(surface)) {
            wrap_or_clamp_pixel_position(x, y, *surface.Document());
        } else {
            x = wrapped(x, width);
            y = wrapped(y, height);
        }
        const int length = std::min(count - done, width - x);
        use(picture.top + y, picture.left + x, done, length);
        done += length;
    }
}

// What a layer holds beyond the picture. Changes wait for `Finish`.
class PartBeyond : public EffectSurface
{
public:
    PartBeyond(EffectSurface& all, const Rect& part)
        : EffectSurface(all.Document(), part,
                        all.HasTransparency() ? with_margin(all.Whole(), seen_of_layer) : all.Whole(), all.Origin()),
          m_all(all),
          m_made(all, part)
    {
    }

    void Read(int v, int h, std::span<uint32_t> pixels) const override { read_held(m_all, v, h, pixels); }
    void Write(int v, int h, std::span<uint32_t> pixels) override
    {
        std::ranges::copy(pixels, m_made.Row(v) + (h - m_area.left));
    }
    bool Progress(float) override { return m_all.Progress(0); }
    bool IsPreview() const override { return m_all.IsPreview(); }
    bool HasTransparency() const override { return m_all.HasTransparency(); }
    EffectSurface* Relief() override
    {
        if (EffectSurface* const relief = m_all.Relief(); relief && !m_relief)
            m_relief = std::make_unique<PartBeyond>(*relief, m_area);
        return m_relief.get();
    }

    void Finish()
    {
        if (m_relief)
            m_relief->Finish();
        for (int v = m_area.top; v < m_area.bottom; ++v)
            m_all.Write(v, m_area.left, {m_made.Row(v), size_t(m_made.Width())});
    }

private:
    EffectSurface& m_all;
    EffectCopy m_made;
    std::unique_ptr<PartBeyond> m_relief;
};

std::vector<std::unique_ptr<PartBeyond>> parts_beyond_picture(EffectSurface& surface)
{
    const Rect &area = surface.Area(), common = common_rect(area, picture_in(surface));
    const Rect inside = is_empty_rect(common) ? Rect{area.top, area.left, area.top, area.right} : common;
    std::vector<std::unique_ptr<PartBeyond>> parts;
    for (const Rect& part :
         {Rect{area.top, area.left, inside.top, area.right}, Rect{inside.bottom, area.left, area.bottom, area.right},
          Rect{inside.top, area.left, inside.bottom, inside.left},
          Rect{inside.top, inside.right, inside.bottom, area.right}})
        if (!is_empty_rect(part))
            parts.push_back(std::make_unique<PartBeyond>(surface, part));
    return parts;
}

} // namespace

// All read what was there before.
EffectWork with_surroundings(const EffectWork& work, Edges edges)
{
    return [work, edges](EffectSurface& surface) {
        const std::vector<std::unique_ptr<PartBeyond>> parts = parts_beyond_picture(surface);
        if (!std::ranges::all_of(parts, [&](const auto& part) { return work(*part); }))
            return false;
        SeenSurface seen(surface, edges);
        if (!is_empty_rect(seen.Area()) && !work(seen))
            return false;
        for (const std::unique_ptr<PartBeyond>& part : parts)
            part->Finish();
        return true;
    };
}

SeenSurface::SeenSurface(EffectSurface& all, Edges edges)
    : EffectSurface(all.Document(), common_rect(all.Area(), picture_in(all)), seen_whole(all, edges), all.Origin()),
      m_all(all),
      m_edges(edges),
      m_picture(picture_in(all)),
      m_as_held(all.HasTransparency() && edges != Edges::Repeated && !is_in_pattern(all)
                    ? picture_with_crossing_paint(all)
                    : m_picture)
{
}

void SeenSurface::Read(int v, int h, std::span<uint32_t> pixels) const
{
    const RowParts parts(m_picture, v, h, pixels);
    ReadBeyond(v, h, parts.before);
    read_held(m_all, v, h + int(parts.before.size()), parts.within);
    ReadBeyond(v, h + int(pixels.size() - parts.behind.size()), parts.behind);
}

void SeenSurface::ReadBeyond(int v, int h, std::span<uint32_t> pixels) const
{
    if (pixels.empty())
        return;
    if (m_edges == Edges::Repeated || is_in_pattern(m_all)) {
        for_each_piece(m_all, v, h, int(pixels.size()), [&](int row, int column, int before, int count) {
            read_held(m_all, row, column, pixels.subspan(size_t(before), size_t(count)));
        });
        return;
    }
    ReadNearest(v, h, pixels);
    if (!HasTransparency())
        return;
    std::vector<uint32_t> held(pixels.size());
    read_held(m_all, v, h, held);
    std::ranges::transform(pixels, held, pixels.begin(), [](uint32_t nearest, uint32_t there) {
        return nearest >> 24 < there >> 24 ? nearest : there;
    });
    // Together, both would fill the gaps of paint that goes on.
    const RowParts parts(m_as_held, v, h, pixels);
    std::copy_n(held.begin() + std::ptrdiff_t(parts.before.size()), parts.within.size(), parts.within.begin());
}

void SeenSurface::ReadNearest(int v, int h, std::span<uint32_t> pixels) const
{
    const int row = std::clamp<int>(v, m_picture.top, m_picture.bottom - 1), end = h + int(pixels.size());
    const int left = std::clamp<int>(h, m_picture.left, m_picture.right - 1);
    const int right = std::clamp<int>(end, left + 1, m_picture.right);
    const size_t first = size_t(std::clamp(left - h, 0, int(pixels.size()) - 1)), count = size_t(right - left);
    const std::span<uint32_t> inside = pixels.subspan(first, count);
    read_held(m_all, row, left, inside);
    std::ranges::fill(pixels.first(first), inside.front());
    std::ranges::fill(pixels.subspan(first + count), inside.back());
}

EffectSurface* SeenSurface::Relief()
{
    if (EffectSurface* const relief = m_all.Relief(); relief && !m_relief)
        m_relief = std::make_unique<SeenSurface>(*relief, m_edges);
    return m_relief.get();
}

Rect picture_in(const EffectSurface& surface)
{
    const canvas* const document = surface.Document();
    return document ? moved_rect(document->Whole(), -surface.Origin().h, -surface.Origin().v) : surface.Whole();
}

bool is_in_pattern(const EffectSurface& surface)
{
    return surface.Document() && repeats_as_pattern(*surface.Document());
}

Rect area_over_edges(const EffectSurface& surface, int margin)
{
    const Rect picture = picture_in(surface), &area = surface.Area();
    const auto [top, left, bottom, right] = common_rect(with_margin(area, margin), surface.Whole());
    const auto goes_on = [&](bool at_edge, const Rect& beyond) {
        return at_edge && (is_in_pattern(surface) || holds_paint(surface, beyond));
    };
    Rect wide = area;
    if (goes_on(area.top == picture.top || area.top == picture.bottom, {top, area.left, area.top, area.right}))
        wide.top = top;
    if (goes_on(area.left == picture.left || area.left == picture.right, {area.top, left, area.bottom, area.left}))
        wide.left = left;
    if (goes_on(area.bottom == picture.top || area.bottom == picture.bottom,
                {area.bottom, area.left, bottom, area.right}))
        wide.bottom = bottom;
    if (goes_on(area.right == picture.left || area.right == picture.right, {area.top, area.right, area.bottom, right}))
        wide.right = right;
    return wide;
}

Rect spread_on_layer(const EffectSurface& layer, const Rect& spread)
{
    const Rect picture = picture_in(layer);
    if (is_in_pattern(layer))
        return common_rect(spread, picture) == spread ? spread : picture;
    return common_rect(spread, picture_with_room(layer, INT16_MAX));
}

void for_each_repeated_run(const EffectSurface& surface, int v, int h, int count, const UseRun& use)
{
    if (is_in_pattern(surface))
        for_each_piece(surface, v, h, count, use);
    else
        use(v, h, 0, count);
}
