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
    for (int i = 0; i < count; ++i) {
        const uint32_t opacity = 255 - (pixels[i] >> 24);
        pixels[i] = (pixels[i] & 0x00FFFFFF) | (255 - (mask[i] * opacity >> 8)) << 24;
    }
}

// One tile's part of one row of the window.
class PieceRow
{
public:
    PieceRow(const view_piece& piece, const view_scan& scan, const view_target& target)
        : piece_(piece), scan_(scan), target_(target), sampler_(scan.zoom, averaged_zoomed_out_views())
    {
    }

    void Draw(int h, int v, int count)
    {
        uint32_t* out = target_.At(h, v);
        switch (piece_.mode) {
        case ViewMode::Copy:
            Read(piece_.pixels, h, v, count, out);
            break;
        case ViewMode::CopyOnPaper:
            for (int i = 0, end = 0; i < count; i = end) {
                end = std::min(count, ((h + i) | 7) + 1 - h);
                if (checkerboard_at(h + i, v) == piece_.tint)
                    Read(piece_.pixels, h + i, v, end - i, out + i);
            }
            break;
        case ViewMode::CopyPreview:
            Read(piece_.pixels, h, v, count, out);
            ApplyPreview(h, v, out, count);
            break;
        case ViewMode::Combine:
        case ViewMode::CombinePreview:
            CombinePixels(h, v, count, out);
            break;
        case ViewMode::DepthAdd:
            Read(piece_.pixels, h, v, count, row_);
            depth_composite_add(out, row_, nullptr, 0, count);
            break;
        case ViewMode::DepthCombine:
            Read(piece_.pixels, h, v, count, row_);
            if (piece_.second.pixels)
                Read(piece_.second, h, v, count, second_);
            if (piece_.values.values)
                ReadMask(h, v, count);
            piece_.weight.Apply(piece_.values.values ? mask_ : nullptr, row_, piece_.second.pixels ? second_ : nullptr,
                                count);
            call_depth_combine_proc(out, row_, piece_.second.pixels ? second_ : nullptr, composed_depth_offset, count);
            break;
        default:
            DrawMask(h, v, count, out);
        }
    }

private:
    int64_t LocalX(int h, int v) const { return scan_.X(h, v) - piece_.corner.h * 65536LL; }
    int64_t LocalY(int h, int v) const { return scan_.Y(h, v) - piece_.corner.v * 65536LL; }

    bool IsInPreview(int h, int v) const
    {
        const Rect& area = effect_preview_place().area;
        const int64_t x = scan_.X(h, v) >> 16, y = scan_.Y(h, v) >> 16;
        return x >= area.left && x < area.right && y >= area.top && y < area.bottom;
    }

    // How much of each pixel stays as it is.
    void ReadKept(int h, int v, int count)
    {
        if (piece_.kept.values)
            read_values(piece_.kept, scan_, LocalX(h, v), LocalY(h, v), count, kept_);
        else
            std::fill_n(kept_, count, uint8_t(0));
        for (int i = 0; i < count; ++i)
            if (!IsInPreview(h + i, v))
                kept_[i] = 255;
    }

    void ApplyPreview(int h, int v, uint32_t* pixels, int count)
    {
        ReadKept(h, v, count);
        for (int i = 0; i < count; ++i)
            pixels[i] = previewed_pixel(pixels[i], kept_[i]);
    }

    void ApplyPreviewToMask(int h, int v, int count)
    {
        ReadKept(h, v, count);
        for (int i = 0; i < count; ++i) {
            const int changed = effect_preview_tables().mask[mask_[i]];
            mask_[i] = uint8_t(changed + (mask_[i] - changed) * kept_[i] / 255);
        }
    }

    void Read(const tile_pixels& from, int h, int v, int count, uint32_t* to) const
    {
        sampler_.Read(from, scan_, LocalX(h, v), LocalY(h, v), count, to);
    }

    void ReadMask(int h, int v, int count)
    {
        read_values(piece_.values, scan_, LocalX(h, v), LocalY(h, v), count, mask_);
    }

    void Combine(int h, int v, int count, uint32_t* out, const uint32_t* pixels) const
    {
        piece_.combiner->Lay(out, pixels, count, [&](int i) {
            return Point{int16_t(scan_.Y(h + i, v) >> 16), int16_t(scan_.X(h + i, v) >> 16)};
        });
    }

    void CombinePixels(int h, int v, int count, uint32_t* out)
    {
        const bool unchanged = piece_.mode == ViewMode::Combine && !piece_.values.values;
        const uint32_t* pixels = sampler_.Direct(piece_.pixels, scan_, LocalX(h, v), LocalY(h, v));
        if (!unchanged || !pixels) {
            Read(piece_.pixels, h, v, count, row_);
            pixels = row_;
        }
        if (piece_.mode == ViewMode::CombinePreview)
            ApplyPreview(h, v, row_, count);
        if (piece_.values.values) {
            ReadMask(h, v, count);
            weaken(row_, mask_, count);
        }
        Combine(h, v, count, out, pixels);
    }

    void DrawMask(int h, int v, int count, uint32_t* out)
    {
        ReadMask(h, v, count);
        if (piece_.mode == ViewMode::MaskGreyPreview || piece_.mode == ViewMode::MaskCombinePreview)
            ApplyPreviewToMask(h, v, count);
        switch (piece_.mode) {
        case ViewMode::MaskGrey:
        case ViewMode::MaskGreyPreview:
            for (int i = 0; i < count; ++i)
                out[i] = mask_[i] * 0x010101u;
            break;
        case ViewMode::MaskCombine:
        case ViewMode::MaskCombinePreview:
            for (int i = 0; i < count; ++i)
                row_[i] = mask_[i] * (piece_.mode == ViewMode::MaskCombine ? 0x01010101u : 0x010101u);
            Combine(h, v, count, out, row_);
            break;
        default:
            Tint(count, out);
        }
    }

    void Tint(int count, uint32_t* out) const
    {
        const bool shown = piece_.mode == ViewMode::TintShown;
        for (int i = 0; i < count; ++i) {
            const uint32_t amount = shown ? mask_[i] : 255 - mask_[i];
            if (amount)
                out[i] = blend_pixels(out[i], piece_.tint, uint16_t((amount * piece_.tint_weight + 0x8000) >> 8));
        }
    }

    const view_piece& piece_;
    const view_scan& scan_;
    const view_target& target_;
    const ViewSampler sampler_;
    uint32_t row_[chunk];
    uint32_t second_[chunk];
    uint8_t mask_[chunk];
    uint8_t kept_[chunk];
};

template <class Draw>
void for_each_run(const Rect& area, const Rect& clip, const view_scan& scan, Draw&& draw)
{
    for (int v = area.top; v < area.bottom; ++v) {
        scan_span span = clip_scan_span(scan, v, area.left, area.right, clip);
        for (; span.count > 0; span.first += chunk, span.count -= chunk)
            draw(span.first, v, std::min(span.count, chunk));
    }
}

// Turns the slopes of the depth into shaded colours. Where paint is flat, each channel's value tells its light.
class ReliefShader
{
public:
    explicit ReliefShader(CEmap& map) : map_(map) {}

    uint32_t Shade(int across, int down, uint32_t colour)
    {
        if (across == 0 && down == 0)
            return ShadeFlat(colour);
        if (across == across_ && down == down_ && colour == colour_)
            return shaded_;
        across_ = across;
        down_ = down;
        colour_ = colour;
        int16_t normal[2];
        map_.slope_normal(across, down, map_.amount, normal);
        return shaded_ = map_.shade(normal, colour);
    }

private:
    uint32_t ShadeFlat(uint32_t colour)
    {
        constexpr int16_t flat[2] = {};
        if (flat_.empty())
            for (uint32_t value = 0; value < 256; ++value)
                flat_.push_back(map_.shade(flat, value * 0x010101));
        return (flat_[colour >> 16 & 0xFF] & 0xFF0000) | (flat_[colour >> 8 & 0xFF] & 0xFF00) |
               (flat_[colour & 0xFF] & 0xFF);
    }

    CEmap& map_;
    std::vector<uint32_t> flat_;        // by grey level
    int across_ = INT32_MIN, down_ = 0; // of the last pixel
    uint32_t colour_ = 0;
    uint32_t shaded_ = 0;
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

void composite_view_rect(const view_piece& piece, const view_scan& scan, const view_target& target)
{
    PieceRow row(piece, scan, target);
    for_each_run(piece.area, piece.clip, scan, [&](int h, int v, int count) { row.Draw(h, v, count); });
}

void composite_view_relief(const view_relief& relief, const view_scan& scan, const view_target& target)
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

preview_place& effect_preview_place()
{
    static preview_place place;
    return place;
}

uint32_t previewed_pixel(uint32_t pixel, uint32_t kept)
{
    const preview_tables& tables = effect_preview_tables();
    const uint32_t changed = uint32_t(tables.red[pixel >> 16 & 0xFF] << 16 | tables.green[pixel >> 8 & 0xFF] << 8 |
                                      tables.blue[pixel & 0xFF]);
    return (pixel & 0xFF000000) | blend_pixels(changed, pixel, uint16_t(kept * 257));
}

preview_tables& effect_preview_tables()
{
    static preview_tables tables = [] {
        preview_tables identity;
        for (uint8_t* table : {identity.red, identity.green, identity.blue, identity.mask})
            std::iota(table, table + 256, uint8_t(0));
        return identity;
    }();
    return tables;
}
