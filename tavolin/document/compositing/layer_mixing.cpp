#include "tavolin/document/compositing/layer_mixing.h"

#include "riplib/rip.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/compositing/layer_combine.h"
#include "tavolin/document/compositing/shape_text_drawing.h"
#include "tavolin/document/compositing/tile_pieces.h"
#include "tavolin/document/compositing/view_rendering.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/upcalls/tracing_paper.h"

#include <algorithm>
#include <array>
#include <atomic>

namespace
{

// The part of a channel or mask that a tile shows, in a block of the thread's own.
SampledValues read_mask(const mask_channel& channel, const layer_mask_channel* layer_mask, const TilePiece& piece)
{
    if (layer_mask)
        return layer_mask_values(*layer_mask, piece.tile);
    thread_local std::vector<uint8_t> values(tile_words);
    for (int v = piece.sampled.top; v < piece.sampled.bottom; ++v)
        channel_get_mask_packed(&channel, v, piece.sampled.left, rect_width(piece.sampled),
                                &values[(v - piece.tile.top) * tile_size + piece.sampled.left - piece.tile.left]);
    return {values.data(), tile_size};
}

// A row as the effect that is being set up would leave it.
void preview_row(const canvas& document, int v, int h, int count, uint32_t* pixels)
{
    const PreviewPlace& place = effect_preview_place();
    const int first = std::max<int>(h, place.area.left), end = std::min<int>(h + count, place.area.right);
    if (v < place.area.top || v >= place.area.bottom || first >= end)
        return;
    std::array<uint32_t, tile_size> selection = {};
    if (place.in_selection)
        document.pixels->pb_get(v, first, end - first, selection.data());
    std::transform(pixels + (first - h), pixels + (end - h), selection.begin(), pixels + (first - h),
                   [](uint32_t pixel, uint32_t selected) { return previewed_pixel(pixel, selected >> 24); });
}

// A tile's pixels with the paint on them that is still wet, in a block of the thread's own, and as the
// effect that is being set up would leave all of it; null: there is none.
SampledPixels with_wet_paint(const picture& owner, Point origin, const SampledPixels& dry, const TilePiece& piece,
                             const canvas* previewed)
{
    thread_local std::vector<uint32_t> wet(tile_words);
    const int left = piece.sampled.left - piece.tile.left, count = rect_width(piece.sampled);
    for (int v = piece.sampled.top - piece.tile.top; v < piece.sampled.bottom - piece.tile.top; ++v) {
        uint32_t* row = &wet[v * tile_size + left];
        std::copy_n(dry.pixels + v * dry.stride + left, count, row);
        apply_wet_paint(owner, piece.tile.top + v - origin.v, piece.sampled.left - origin.h, count, row);
        if (previewed)
            preview_row(*previewed, piece.tile.top + v, piece.sampled.left, count, row);
    }
    return {wet.data(), tile_size};
}

// A document with the frames beside it showing through, in a block of the thread's own.
SampledPixels with_traced_frames(const SampledPixels& own, const std::vector<const picture*>& frames,
                                 const TilePiece& piece)
{
    thread_local std::vector<uint32_t> plain(tile_words), mixed(tile_words);
    const uint32_t* tiles[5] = {own.pixels};
    if (own.stride == 0) {
        std::ranges::fill(plain, own.pixels[0]);
        tiles[0] = plain.data();
    }
    LockedTile held[4];
    for (size_t i = 0; i < frames.size(); ++i) {
        held[i] = LockedTile(*database_ref_get(frames[i]->pixels), piece.column, piece.row, false);
        if (!held[i])
            return own;
        tiles[i + 1] = held[i]->GetData();
    }
    const Rect area = moved_rect(piece.sampled, -piece.tile.left, -piece.tile.top);
    RIP_instance().get_view_tracing(int(frames.size()) + 1)(tiles, mixed.data(), tile_size, tile_size, 1, &area);
    return {mixed.data(), tile_size};
}

// What the selection keeps from the effect that is being set up, in a block of the thread's own.
SampledValues read_kept(const canvas& document, const TilePiece& piece)
{
    if (!effect_preview_place().in_selection)
        return {};
    thread_local std::vector<uint8_t> values(tile_words);
    std::array<uint32_t, tile_size> row;
    const int left = piece.sampled.left, count = rect_width(piece.sampled);
    for (int v = piece.sampled.top; v < piece.sampled.bottom; ++v) {
        document.pixels->pb_get(v, left, count, row.data());
        std::transform(row.begin(), row.begin() + count,
                       &values[size_t((v - piece.tile.top) * tile_size + left - piece.tile.left)],
                       [](uint32_t pixel) { return uint8_t(pixel >> 24); });
    }
    return {values.data(), tile_size};
}

class LayerMixer
{
public:
    LayerMixer(picture& shown, const ViewBand& band, const Rect& part)
        : m_shown(shown),
          m_document(shown.is_canvas ? static_cast<canvas*>(&shown) : nullptr),
          m_band(band),
          m_scan(band.mapping->window_to_picture, band.zoom),
          m_visible(part)
    {
    }

    bool Mix(const std::vector<DrawnItem>& items) const
    {
        if (!m_shown.IsHidden() || mask_shown_alone(m_shown))
            DrawCanvas();
        for (const DrawnItem& drawn : items)
            DrawItem(drawn);
        if (m_shown.channels_shown && m_shown.channels_overlay && !m_shown.composite_hidden)
            DrawChannelOverlays();
        if (m_band.relief)
            composite_relief_pass(*m_document, m_band, m_visible);
        return !m_misses_tiles;
    }

private:
    void Composite(const ViewPiece& piece) const { composite_view_rect(piece, m_scan, m_band.target); }

    bool ShowsPreview(const cruiser* of) const
    {
        return effect_preview_tables().active && m_document && m_document == effect_preview_place().document &&
               m_document->current_layer == of;
    }

    std::vector<TilePiece> CanvasPieces() const { return pieces_of(m_visible, {0, 0}, m_band); }

    void DrawCanvas() const
    {
        const mask_channel* mask = mask_shown_alone(m_shown);
        const bool preview = ShowsPreview(nullptr);
        const bool wet = shows_wet_paint(m_shown);
        const std::vector<const picture*> traced =
            m_document && !m_band.alone ? movie_traced_pictures(*m_document) : std::vector<const picture*>();
        draw_pieces(CanvasPieces(), [&](const TilePiece& part) {
            if (mask) {
                ViewPiece piece = piece_to_draw(part, preview ? ViewMode::MaskGreyPreview : ViewMode::MaskGrey);
                piece.values = read_mask(*mask, LayerMaskOf(mask), part);
                if (preview)
                    piece.kept = read_kept(*m_document, part);
                Composite(piece);
                return;
            }
            const TilePixels tile(m_shown.pixels, part);
            if (!tile) {
                m_misses_tiles = true;
                return;
            }
            ViewPiece piece = piece_to_draw(part, preview && !wet ? ViewMode::CopyPreview : ViewMode::Copy);
            piece.pixels =
                wet ? with_wet_paint(m_shown, {}, tile.get(), part, preview ? m_document : nullptr) : tile.get();
            if (!traced.empty())
                piece.pixels = with_traced_frames(piece.pixels, traced, part);
            if (preview)
                piece.kept = read_kept(*m_document, part);
            Composite(piece);
        });
    }

    const layer_mask_channel* LayerMaskOf(const mask_channel* channel) const
    {
        if (channel == m_shown.layer_mask)
            return m_shown.layer_mask;
        const cruiser* current = m_document ? m_document->current_layer : nullptr;
        return current && channel == current->layer_mask ? current->layer_mask : nullptr;
    }

    void DrawItem(const DrawnItem& drawn) const
    {
        if (drawn.IsDrawing()) {
            draw_shape_or_text(*drawn.item, drawn.dragged, m_visible, m_scan.across_x >> 16, m_band.target);
            return;
        }
        const Rect seen = common_rect(drawn.PlaceOn(m_shown), m_visible);
        if (is_empty_rect(seen))
            return;
        const auto& object = static_cast<const layer&>(*drawn.item);
        const std::vector<TilePiece> pieces = pieces_of(seen, drawn.Origin(), m_band);
        if (drawn.shows_mask)
            DrawLayerMask(object, pieces);
        else
            DrawLayerPixels(drawn, pieces);
    }

    void DrawLayerMask(const layer& object, const std::vector<TilePiece>& pieces) const
    {
        const ViewMode mode = ShowsPreview(nullptr) ? ViewMode::MaskCombinePreview : ViewMode::MaskCombine;
        const PaintCombiner combiner = layer_float_combine_setup(&object, false, true);
        draw_pieces(pieces, [&](const TilePiece& part) {
            ViewPiece piece = piece_to_draw(part, mode);
            piece.combiner = &combiner;
            piece.values = read_mask(*object.layer_mask, object.layer_mask, part);
            if (mode == ViewMode::MaskCombinePreview)
                piece.kept = read_kept(*m_document, part);
            Composite(piece);
        });
    }

    void DrawLayerPixels(const DrawnItem& drawn, const std::vector<TilePiece>& pieces) const
    {
        const auto& object = static_cast<const layer&>(*drawn.item);
        const bool masked = object.layer_mask && object.layer_mask->mask_enabled;
        const bool wet = shows_wet_paint(object), preview = ShowsPreview(&object);
        const ViewMode mode = preview && !wet ? ViewMode::CombinePreview : ViewMode::Combine;
        const bool clear_is_nothing = object.masking_on && !object.masking_inverted && !wet;
        const PaintCombiner combiner = layer_float_combine_setup(&object, false);
        draw_pieces(pieces, [&](const TilePiece& part) {
            const TilePixels tile(object.pixels, part);
            if (!tile)
                m_misses_tiles = true;
            if (!tile || (clear_is_nothing && tile.IsConstant() && tile.ConstantValue() >> 24 == 0xFF))
                return;
            ViewPiece piece = piece_to_draw(part, mode);
            piece.combiner = &combiner;
            piece.pixels =
                wet ? with_wet_paint(object, drawn.Origin(), tile.get(), part, preview ? m_document : nullptr)
                    : tile.get();
            if (masked)
                piece.values =
                    layer_mask_values(*object.layer_mask, moved_rect(part.tile, -drawn.dragged.h, -drawn.dragged.v));
            if (mode == ViewMode::CombinePreview)
                piece.kept = read_kept(*m_document, part);
            Composite(piece);
        });
    }

    void DrawChannelOverlays() const
    {
        draw_pieces(CanvasPieces(), [&](const TilePiece& part) {
            for (const mask_channel& channel : list_members<mask_channel>(m_shown.mask_channels)) {
                if (!channel.shown)
                    continue;
                ViewPiece piece = piece_to_draw(part, ViewMode::TintProtected);
                piece.values = read_mask(channel, nullptr, part);
                piece.tint = channel.color & 0x00FFFFFF;
                piece.tint_weight = channel.opacity;
                Composite(piece);
            }
        });
    }

    picture& m_shown;
    canvas* const m_document; // null for a picture that is not one
    const ViewBand& m_band;
    const ViewScan m_scan;
    const Rect m_visible;
    mutable std::atomic<bool> m_misses_tiles = false;
};

} // namespace

const mask_channel* mask_shown_alone(const picture& shown)
{
    const bool alone = shown.channels_shown && shown.composite_hidden && !shown.channels_overlay;
    return alone ? find_shown_mask(&shown) : nullptr;
}

bool mix_layers(picture& shown, const std::vector<DrawnItem>& items, const ViewBand& band, const Rect& part)
{
    return LayerMixer(shown, band, part).Mix(items);
}
