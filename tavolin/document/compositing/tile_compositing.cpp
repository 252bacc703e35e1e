#include "tavolin/document/compositing/tile_compositing.h"

#include "platform/renderer/depth.h"
#include "platform/renderer/impasto.h"
#include "tavolin/document/compositing/layer_combine.h"
#include "tavolin/document/compositing/view_rendering.h"
#include "tavolin/document/pixels/colour_blending.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

namespace
{

constexpr int chunk = 240; // pixels that are read and combined at once

void weaken(uint32_t* pixels, const uint8_t* mask, int count)
{
    for (int i = 0; i < count; ++i)
        pixels[i] = masked_pixel(pixels[i], mask[i]);
}

// One tile's part of one row of the window.
class PieceRow
{
public:
    PieceRow(const ViewPiece& piece, const ViewScan& scan, const ViewTarget& target)
        : m_piece(piece), m_scan(scan), m_target(target), m_sampler(scan.zoom, averaged_zoomed_out_views())
    {
    }

    void Draw(int h, int v, int count)
    {
        uint32_t* out = m_target.At(h, v);
        switch (m_piece.mode) {
        case ViewMode::Copy:
            Read(m_piece.pixels, h, v, count, out);
            break;
        case ViewMode::CopyOnPaper:
            for (int i = 0, end = 0; i < count; i = end) {
                end = std::min(count, ((h + i) | 7) + 1 - h);
                if (checkerboard_at(h + i, v) == m_piece.tint)
                    Read(m_piece.pixels, h + i, v, end - i, out + i);
            }
            break;
        case ViewMode::CopyPreview:
            Read(m_piece.pixels, h, v, count, out);
            ApplyPreview(h, v, out, count);
            break;
        case ViewMode::Combine:
        case ViewMode::CombinePreview:
            CombinePixels(h, v, count, out);
            break;
        case ViewMode::DepthAdd:
            Read(m_piece.pixels, h, v, count, m_row);
            depth_composite_add(out, m_row, nullptr, 0, count);
            break;
        case ViewMode::DepthCombine:
            Read(m_piece.pixels, h, v, count, m_row);
            if (m_piece.second.pixels)
                Read(m_piece.second, h, v, count, m_second);
            if (m_piece.values.values)
                ReadMask(h, v, count);
            m_piece.weight.Apply(m_piece.values.values ? m_mask : nullptr, m_row,
                                 m_piece.second.pixels ? m_second : nullptr, count);
            call_depth_combine_proc(out, m_row, m_piece.second.pixels ? m_second : nullptr, composed_depth_offset,
                                    count);
            break;
        default:
            DrawMask(h, v, count, out);
        }
    }

private:
    int64_t LocalX(int h, int v) const { return m_scan.X(h, v) - m_piece.corner.h * 65536LL; }
    int64_t LocalY(int h, int v) const { return m_scan.Y(h, v) - m_piece.corner.v * 65536LL; }

    bool IsInPreview(int h, int v) const
    {
        const Rect& area = effect_preview_place().area;
        const int64_t x = m_scan.X(h, v) >> 16, y = m_scan.Y(h, v) >> 16;
        return x >= area.left && x < area.right && y >= area.top && y < area.bottom;
    }

    // How much of each pixel stays as it is.
    void ReadKept(int h, int v, int count)
    {
        if (m_piece.kept.values)
            read_values(m_piece.kept, m_scan, LocalX(h, v), LocalY(h, v), count, m_kept);
        else
            std::fill_n(m_kept, count, uint8_t(0));
        for (int i = 0; i < count; ++i)
            if (!IsInPreview(h + i, v))
                m_kept[i] = 255;
    }

    void ApplyPreview(int h, int v, uint32_t* pixels, int count)
    {
        ReadKept(h, v, count);
        for (int i = 0; i < count; ++i)
            pixels[i] = previewed_pixel(pixels[i], m_kept[i]);
    }

    void ApplyPreviewToMask(int h, int v, int count)
    {
        ReadKept(h, v, count);
        for (int i = 0; i < count; ++i) {
            const int changed = effect_preview_tables().mask[m_mask[i]];
            m_mask[i] = uint8_t(changed + (m_mask[i] - changed) * m_kept[i] / 255);
        }
    }

    void Read(const SampledPixels& from, int h, int v, int count, uint32_t* to) const
    {
        m_sampler.Read(from, m_scan, LocalX(h, v), LocalY(h, v), count, to);
    }

    void ReadMask(int h, int v, int count)
    {
        read_values(m_piece.values, m_scan, LocalX(h, v), LocalY(h, v), count, m_mask);
    }

    void Combine(int h, int v, int count, uint32_t* out, const uint32_t* pixels) const
    {
        m_piece.combiner->Lay(out, pixels, count, [&](int i) {
            return Point{int16_t(m_scan.Y(h + i, v) >> 16), int16_t(m_scan.X(h + i, v) >> 16)};
        });
    }

    void CombinePixels(int h, int v, int count, uint32_t* out)
    {
        const bool unchanged = m_piece.mode == ViewMode::Combine && !m_piece.values.values;
        const uint32_t* pixels = m_sampler.Direct(m_piece.pixels, m_scan, LocalX(h, v), LocalY(h, v));
        if (!unchanged || !pixels) {
            Read(m_piece.pixels, h, v, count, m_row);
            pixels = m_row;
        }
        if (m_piece.mode == ViewMode::CombinePreview)
            ApplyPreview(h, v, m_row, count);
        if (m_piece.values.values) {
            ReadMask(h, v, count);
            weaken(m_row, m_mask, count);
        }
        Combine(h, v, count, out, pixels);
    }

    void DrawMask(int h, int v, int count, uint32_t* out)
    {
        ReadMask(h, v, count);
        if (m_piece.mode == ViewMode::MaskGreyPreview || m_piece.mode == ViewMode::MaskCombinePreview)
            ApplyPreviewToMask(h, v, count);
        switch (m_piece.mode) {
        case ViewMode::MaskGrey:
        case ViewMode::MaskGreyPreview:
            for (int i = 0; i < count; ++i)
                out[i] = m_mask[i] * 0x010101u;
            break;
        case ViewMode::MaskCombine:
        case ViewMode::MaskCombinePreview:
            for (int i = 0; i < count; ++i)
                m_row[i] = m_mask[i] * (m_piece.mode == ViewMode::MaskCombine ? 0x01010101u : 0x010101u);
            Combine(h, v, count, out, m_row);
            break;
        default:
            Tint(count, out);
        }
    }

    void Tint(int count, uint32_t* out) const
    {
        const bool shown = m_piece.mode == ViewMode::TintShown;
        for (int i = 0; i < count; ++i) {
            const uint32_t amount = shown ? m_mask[i] : 255 - m_mask[i];
            if (amount)
                out[i] = blend_pixels(out[i], m_piece.tint, uint16_t((amount * m_piece.tint_weight + 0x8000) >> 8));
        }
    }

    const ViewPiece& m_piece;
    const ViewScan& m_scan;
    const ViewTarget& m_target;
    const ViewSampler m_sampler;
    uint32_t m_row[chunk];
    uint32_t m_second[chunk];
    uint8_t m_mask[chunk];
    uint8_t m_kept[chunk];
};

template <class Draw>
void for_each_run(const Rect& area, const Rect& clip, const ViewScan& scan, Draw&& draw)
{
    for (int v = area.top; v < area.bottom; ++v) {
        ScanSpan span = clip_scan_span(scan, v, area.left, area.right, clip);
        for (; span.count > 0; span.first += chunk, span.count -= chunk)
            draw(span.first, v, std::min(span.count, chunk));
    }
}

// Turns the slopes of the depth into shaded colours. Where paint is flat, each channel's value tells its light.
class ReliefShader
{
public:
    explicit ReliefShader(CEmap& map) : m_map(map) {}

    uint32_t Shade(int across, int down, uint32_t colour)
    {
        if (across == 0 && down == 0)
            return ShadeFlat(colour);
        if (across == m_across && down == m_down && colour == m_colour)
            return m_shaded;
        m_across = across;
        m_down = down;
        m_colour = colour;
        int16_t normal[2];
        m_map.slope_normal(across, down, m_map.amount, normal);
        return m_shaded = m_map.shade(normal, colour);
    }

private:
    uint32_t ShadeFlat(uint32_t colour)
    {
        constexpr int16_t flat[2] = {};
        if (m_flat.empty())
            for (uint32_t value = 0; value < 256; ++value)
                m_flat.push_back(m_map.shade(flat, value * 0x010101));
        return (m_flat[colour >> 16 & 0xFF] & 0xFF0000) | (m_flat[colour >> 8 & 0xFF] & 0xFF00) |
               (m_flat[colour & 0xFF] & 0xFF);
    }

    CEmap& m_map;
    std::vector<uint32_t> m_flat;         // by grey level
    int m_across = INT32_MIN, m_down = 0; // of the last pixel
    uint32_t m_colour = 0;
    uint32_t m_shaded = 0;
};

int depth_of(uint32_t word)
{
    return int(word & 0x00FFFFFF);
}

} // namespace

uint32_t checkerboard_at(int h, int v)
{
    return checkerboard_colours[(h >> 3 & 1) != (v >> 3 & 1)];
}

void composite_view_rect(const ViewPiece& piece, const ViewScan& scan, const ViewTarget& target)
{
    PieceRow row(piece, scan, target);
    for_each_run(piece.area, piece.clip, scan, [&](int h, int v, int count) { row.Draw(h, v, count); });
}

void composite_view_relief(const ViewRelief& relief, const ViewScan& scan, const ViewTarget& target)
{
    ReliefShader shader(*relief.map);
    for_each_run(relief.area, relief.clip, scan, [&](int h, int v, int count) {
        uint32_t* out = target.At(h, v);
        for (int i = 0; i < count; ++i) {
            const int x = int(scan.X(h + i, v) >> 16) - relief.corner.h;
            const int y = int(scan.Y(h + i, v) >> 16) - relief.corner.v;
            const uint32_t* at = relief.depth.pixels + int64_t(y) * relief.depth.stride + x;
            const int here = depth_of(*at);
            const int across = x > 0 ? depth_of(at[-1]) - here : 0;
            const int down = y > 0 ? here - depth_of(at[-relief.depth.stride]) : 0;
            out[i] = shader.Shade(across, down, out[i]);
        }
    });
}

bool& averaged_zoomed_out_views()
{
    static bool averaged = true;
    return averaged;
}

PreviewPlace& effect_preview_place()
{
    static PreviewPlace place;
    return place;
}

uint32_t previewed_pixel(uint32_t pixel, uint32_t kept)
{
    const PreviewTables& tables = effect_preview_tables();
    const uint32_t changed = uint32_t(tables.red[pixel >> 16 & 0xFF] << 16 | tables.green[pixel >> 8 & 0xFF] << 8 |
                                      tables.blue[pixel & 0xFF]);
    return (pixel & 0xFF000000) | blend_pixels(changed, pixel, uint16_t(kept * 257));
}

PreviewTables& effect_preview_tables()
{
    static PreviewTables tables = [] {
        PreviewTables identity;
        for (uint8_t* table : {identity.red, identity.green, identity.blue, identity.mask})
            std::iota(table, table + 256, uint8_t(0));
        return identity;
    }();
    return tables;
}
