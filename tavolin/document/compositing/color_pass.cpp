#include "tavolin/document/compositing/compositing_passes.h"

#include "bristlon/wet/digital_wet.h"
#include "riplib/rip.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/compositing/layer_combine.h"
#include "tavolin/document/compositing/masked_copy.h"
#include "tavolin/document/compositing/shape_text_drawing.h"
#include "tavolin/document/compositing/tile_pieces.h"
#include "tavolin/document/compositing/view_rendering.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/io/movies/movie.h"

#include <algorithm>
#include <array>
#include <memory>
#include <optional>

namespace
{

constexpr uint32_t mask_tint = 0xFF0000;

// The part of a channel or mask that a tile shows, in a block of the thread's own.
tile_values read_mask(const mask_channel& channel, const layer_mask_channel* layer_mask, const tile_piece& piece)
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
    const preview_place& place = effect_preview_place();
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
tile_pixels with_wet_paint(const picture& owner, Point origin, const tile_pixels& dry, const tile_piece& piece,
                           const canvas* previewed)
{
    thread_local std::vector<uint32_t> wet(tile_words);
    const int left = piece.sampled.left - piece.tile.left, count = rect_width(piece.sampled);
    for (int v = piece.sampled.top - piece.tile.top; v < piece.sampled.bottom - piece.tile.top; ++v) {
        uint32_t* row = &wet[v * tile_size + left];
        std::copy_n(dry.Rows(v, 1) + left, count, row);
        apply_wet_paint(owner, piece.tile.top + v - origin.v, piece.sampled.left - origin.h, count, row);
        if (previewed)
            preview_row(*previewed, piece.tile.top + v, piece.sampled.left, count, row);
    }
    return {wet.data(), tile_size};
}

// A document with the frames beside it showing through, in a block of the thread's own.
tile_pixels with_traced_frames(const tile_pixels& own, const std::vector<const picture*>& frames,
                               const tile_piece& piece)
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
tile_values read_kept(const canvas& document, const tile_piece& piece)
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

class ColorPass
{
public:
    ColorPass(picture& shown, const view_band& band)
        : shown_(shown),
          document_(shown.is_canvas ? static_cast<canvas*>(&shown) : nullptr),
          band_(band),
          scan_(band.mapping->window_to_picture, band.zoom),
          visible_(view_shown_part(*band.mapping, band.target.bounds, shown.Whole()))
    {
    }

    void Draw()
    {
        if (!band_.filled)
            FillBackground();
        if (is_empty_rect(visible_))
            return;
        DrawCanvas();
        DrawLayers();
        if (!shown_.IsHidden() && shown_.channels_shown && shown_.channels_overlay && !shown_.composite_hidden)
            DrawChannelOverlays();
    }

private:
    void FillBackground()
    {
        const Rect& bounds = band_.target.bounds;
        std::fill_n(band_.target.pixels, size_t(rect_width(bounds)) * rect_height(bounds), view_background_color());
    }

    bool ShowsPreview(const cruiser* of) const
    {
        return effect_preview_tables().active && document_ == current_document() && document_ &&
               document_->current_layer == of;
    }

    std::vector<tile_piece> CanvasPieces() const { return pieces_of(visible_, {0, 0}, band_); }

    void Composite(const view_piece& piece) const { composite_view_rect(piece, scan_, band_.target); }

    void DrawCanvas()
    {
        const mask_channel* mask = MaskShownAlone();
        const bool preview = ShowsPreview(nullptr);
        const bool wet = shows_wet_paint(shown_);
        const std::vector<const picture*> traced =
            document_ ? movie_traced_pictures(*document_) : std::vector<const picture*>();
        draw_pieces(CanvasPieces(), [&](const tile_piece& part) {
            if (shown_.IsHidden()) {
                Composite(piece_to_draw(part, ViewMode::Checkerboard));
                return;
            }
            if (mask) {
                view_piece piece = piece_to_draw(part, preview ? ViewMode::MaskGreyPreview : ViewMode::MaskGrey);
                piece.values = read_mask(*mask, LayerMaskOf(mask), part);
                if (preview)
                    piece.kept = read_kept(*document_, part);
                Composite(piece);
                return;
            }
            const TilePixels tile(shown_.pixels, part);
            if (!tile)
                return;
            view_piece piece = piece_to_draw(part, preview && !wet ? ViewMode::CopyPreview : ViewMode::Copy);
            piece.pixels =
                wet ? with_wet_paint(shown_, {}, tile.get(), part, preview ? document_ : nullptr) : tile.get();
            if (!traced.empty())
                piece.pixels = with_traced_frames(piece.pixels, traced, part);
            KeepWithinPicture(piece.pixels, part.tile);
            if (preview)
                piece.kept = read_kept(*document_, part);
            Composite(piece);
        });
    }

    // A reduced view must not mix the edge of the picture with what lies beyond: nothing, or a layer's clear margin.
    void KeepWithinPicture(tile_pixels& pixels, const Rect& tile) const
    {
        pixels.first_row = std::max(0, -tile.top);
        pixels.first_column = std::max(0, -tile.left);
        pixels.rows = std::min(tile_size, shown_.height - tile.top);
        pixels.columns = std::min(tile_size, shown_.width - tile.left);
    }

    const mask_channel* MaskShownAlone() const
    {
        const bool alone = shown_.channels_shown && shown_.composite_hidden && !shown_.channels_overlay;
        return alone && !shown_.IsHidden() ? find_shown_mask(&shown_) : nullptr;
    }

    const layer_mask_channel* LayerMaskOf(const mask_channel* channel) const
    {
        if (channel == shown_.layer_mask)
            return shown_.layer_mask;
        const cruiser* current = document_ ? document_->current_layer : nullptr;
        return current && channel == current->layer_mask ? current->layer_mask : nullptr;
    }

    void DrawLayers()
    {
        const bool edits_mask = picture_has_shown_mask(&shown_);
        cruiser_iterator walk(shown_.members, false, true);
        while (cruiser* item = walk.next()) {
            const bool is_current = document_ && item == document_->current_layer;
            const bool drawn = edits_mask ? is_current : !shown_.composite_hidden;
            FitMask(*item);
            if (drawn && !item->IsHidden())
                DrawItem(*item, walk.effective_selected ? layer_drag_offset() : Point{});
        }
    }

    void FitMask(cruiser& item) const
    {
        const bool has_pixels = item.type != CruiserType::Shape && item.type != CruiserType::Text;
        if (item.layer_mask && !(has_pixels && static_cast<layer&>(item).mask_fit_suspended))
            sync_layer_mask_geometry(&item, shown_.bounds, false);
    }

    void DrawItem(cruiser& item, Point dragged)
    {
        if (item.type == CruiserType::Shape || item.type == CruiserType::Text) {
            if (!document_ || !current_masked_copy(*document_, item))
                return draw_shape_or_text(item, dragged, visible_, band_);
            const bool shows_mask = ShowsMask(item);
            for (cruiser* copy = item.masked_copy; copy; copy = shows_mask ? nullptr : copy->masked_copy)
                DrawLayer(static_cast<layer&>(*copy), dragged, shows_mask);
            return;
        }
        DrawLayer(static_cast<layer&>(item), dragged, ShowsMask(item));
    }

    // The mask itself in place of what it covers, while it is edited.
    bool ShowsMask(const cruiser& item) const
    {
        return document_ && &item == document_->current_layer && item.layer_mask && item.layer_mask->shown &&
               current_item_is_layer_mask(&item, document_);
    }

    void DrawLayer(layer& object, Point dragged, bool shows_mask)
    {
        const ViewSampler sampler(band_.zoom, averaged_zoomed_out_views(), false);
        Rect extent = moved_rect(shows_mask ? shown_.bounds : DrawnBounds(object), dragged.h, dragged.v);
        if (sampler.MixesPixels() && object.masking_on && !object.masking_inverted)
            extent = widened_rect(extent, sampler.side()); // where it is mixed with what is clear
        const Rect seen = common_rect(extent, visible_);
        if (is_empty_rect(seen))
            return;

        layer_float_combine_setup(&object, false, shows_mask);
        const Point origin = {int16_t(object.origin_v + dragged.v), int16_t(object.origin_h + dragged.h)};
        if (shows_mask)
            DrawLayerMask(object, pieces_of(seen, origin, band_));
        else if (sampler.MixesPixels() && (origin.v % tile_size || origin.h % tile_size))
            DrawLayerPixels<PixelsBelow>(object, dragged, origin, pieces_of(seen, {0, 0}, band_));
        else
            DrawLayerPixels<TilePixels>(object, dragged, origin, pieces_of(seen, origin, band_));
    }

    static Rect DrawnBounds(const layer& object)
    {
        if (!shows_wet_paint(object))
            return object.bounds;
        Rect wet = moved_rect(object.digital_wet->wet_rect, object.origin_h, object.origin_v);
        ++wet.bottom; // the last wet row and column belong to it
        ++wet.right;
        return united_rects(object.bounds, wet);
    }

    void DrawLayerMask(const layer& object, const std::vector<tile_piece>& pieces) const
    {
        const ViewMode mode = ShowsPreview(nullptr) ? ViewMode::MaskCombinePreview : ViewMode::MaskCombine;
        draw_pieces(pieces, [&](const tile_piece& part) {
            view_piece piece = piece_to_draw(part, mode);
            piece.values = read_mask(*object.layer_mask, object.layer_mask, part);
            if (mode == ViewMode::MaskCombinePreview)
                piece.kept = read_kept(*document_, part);
            Composite(piece);
        });
    }

    template <class Source>
    void DrawLayerPixels(const layer& object, Point dragged, Point origin, const std::vector<tile_piece>& pieces) const
    {
        const bool masked = object.layer_mask && object.layer_mask->mask_enabled;
        const bool wet = shows_wet_paint(object), preview = ShowsPreview(&object);
        const ViewMode mode = preview && !wet ? ViewMode::CombinePreview : ViewMode::Combine;
        const bool clear_is_nothing = object.masking_on && !object.masking_inverted && !wet;
        draw_pieces(pieces, [&](const tile_piece& part) {
            const Source tile(object.pixels, origin, part);
            if (!tile || (clear_is_nothing && tile.IsConstant() && tile.ConstantValue() >> 24 == 0xFF))
                return;
            view_piece piece = piece_to_draw(part, mode);
            piece.pixels =
                wet ? with_wet_paint(object, origin, tile.get(), part, preview ? document_ : nullptr) : tile.get();
            KeepWithinPicture(piece.pixels, part.tile);
            piece.clear_counts = !object.masking_on || object.masking_inverted;
            if (masked)
                piece.values = layer_mask_values(*object.layer_mask, moved_rect(part.tile, -dragged.h, -dragged.v));
            if (mode == ViewMode::CombinePreview)
                piece.kept = read_kept(*document_, part);
            Composite(piece);
        });
    }

    void DrawChannelOverlays() const
    {
        draw_pieces(CanvasPieces(), [&](const tile_piece& part) {
            for (const mask_channel& channel : list_members<mask_channel>(shown_.mask_channels)) {
                if (!channel.shown)
                    continue;
                view_piece piece = piece_to_draw(part, ViewMode::TintProtected);
                piece.values = read_mask(channel, nullptr, part);
                piece.tint = channel.color & 0x00FFFFFF;
                piece.tint_weight = channel.opacity;
                Composite(piece);
            }
        });
    }

    picture& shown_;
    canvas* const document_; // null for a picture that is not one
    const view_band& band_;
    const view_scan scan_;
    const Rect visible_;
};

} // namespace

void composite_color_pass(picture& shown, const view_band& band)
{
    ColorPass(shown, band).Draw();
}

Point& layer_drag_offset()
{
    static Point offset = {};
    return offset;
}
