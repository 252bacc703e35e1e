#include "tavolin/document/compositing/compositing_passes.h"

#include "bristlon/wet/digital_wet.h"
#include "platform/renderer/impasto.h"
#include "riplib/rip.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/compositing/layer_combine.h"
#include "tavolin/document/compositing/masked_copy.h"
#include "tavolin/document/compositing/relief_weight.h"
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
#include <atomic>
#include <functional>
#include <iterator>
#include <memory>
#include <optional>
#include <string_view>
#include <utility>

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
        std::copy_n(dry.pixels + v * dry.stride + left, count, row);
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

size_t hash_of_lights(const CEmap& map)
{
    char packed[CEmap::packed_size];
    map.pack_emap_impasto(packed);
    return std::hash<std::string_view>()({packed, sizeof packed});
}

Rect reduced_rect(const Rect& tile, int step)
{
    return {int16_t(tile.top / step), int16_t(tile.left / step), int16_t(tile.bottom / step),
            int16_t(tile.right / step)};
}

// Each pixel of a reduced tile fills a square of a whole one.
void spread_pixels(const uint32_t* reduced, int step, uint32_t* tile)
{
    for (int v = 0; v < tile_size; v += step, reduced += tile_size / step) {
        uint32_t* const row = tile + v * tile_size;
        for (int h = 0; h < tile_size; h += step)
            std::fill_n(row + h, step, reduced[h / step]);
        for (int i = 1; i < step; ++i)
            std::copy_n(row, tile_size, row + i * tile_size);
    }
}

// What lies on a picture.
struct DrawnItem {
    cruiser* item;
    Point dragged;
    bool shows_mask; // in place of what it covers, while it is edited

    bool IsDrawing() const { return is_drawing(*item); }
};

class ColorPass
{
public:
    ColorPass(picture& shown, const view_band& band, const Rect& visible)
        : shown_(shown),
          document_(shown.is_canvas ? static_cast<canvas*>(&shown) : nullptr),
          band_(band),
          scan_(band.mapping->window_to_picture, band.zoom),
          visible_(visible)
    {
    }

    void Draw()
    {
        if (!band_.filled)
            FillBackground();
        if (is_empty_rect(visible_))
            return;
        DrawMixed(DrawnItems());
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

    void DrawAll(const std::vector<DrawnItem>& items) const
    {
        if (!shown_.IsHidden())
            DrawCanvas();
        for (const DrawnItem& drawn : items)
            DrawItem(drawn);
        if (!shown_.IsHidden() && shown_.channels_shown && shown_.channels_overlay && !shown_.composite_hidden)
            DrawChannelOverlays();
        if (band_.relief)
            composite_relief_pass(*document_, band_, visible_);
    }

    // --- The view
    //
    // Layers that are reduced one by one show other colours than they have together: a pixel half covered by dark dye
    // is not one that is covered by lighter dye. And shapes and letters that are drawn into an enlarged view are
    // sharper than in any file. So all are mixed as they are, and the view shows the result.

    void DrawMixed(const std::vector<DrawnItem>& items) const
    {
        std::vector<tile_piece> pieces = PiecesToMix(), kept;
        FindMeans(items, pieces);
        std::vector<std::vector<tile_piece>> parts; // of tiles, that have to be mixed
        int64_t pixels = 0;
        for (tile_piece& piece : pieces) {
            if (piece.means && sampler_.AreKept(*piece.means, scan_.From(piece.tile.left, piece.tile.top), piece.area,
                                                moved_rect(piece.clip, -piece.tile.left, -piece.tile.top))) {
                kept.push_back(std::move(piece));
                continue;
            }
            if (parts.empty() || parts.back().front().clip != piece.clip) {
                parts.emplace_back();
                pixels += int64_t(rect_height(piece.clip)) * rect_width(piece.clip);
            }
            parts.back().push_back(std::move(piece));
        }
        ShowMixed(kept, {nullptr, window_pixels(kept), true});
        const int64_t work = pixels * (int64_t(items.size()) + 1) / 2; // some layers are clear there
        const int step = StepFor(work);
        if (step > 1)
            for (const std::vector<tile_piece>& part : parts)
                band_.coarse_parts->push_back(part.front().tile);
        const Rect& window = band_.target.bounds;
        share_work(parts.size(), pixels + int64_t(rect_height(window)) * rect_width(window),
                   [&](size_t i) { MixPart(items, parts[i], step); });
    }

    // The parts of tiles that are mixed at once. Where few tiles fill the window, there are still some for each thread.
    std::vector<tile_piece> PiecesToMix() const
    {
        const int rows = int(std::clamp<int64_t>(int64_t(tile_size) * 0x10000 / band_.zoom, 1, tile_size));
        std::vector<tile_piece> pieces;
        for (int top = visible_.top / rows * rows; top < visible_.bottom; top += rows) {
            const Rect strip = {int16_t(top), visible_.left, to_short(top + rows), visible_.right};
            std::ranges::move(pieces_of(common_rect(strip, visible_), {0, 0}, band_), std::back_inserter(pieces));
        }
        return pieces;
    }

    // From one pixel to the next that is mixed, both ways: a hand that moves a layer or a slider doesn't wait for all.
    int StepFor(int64_t work) const
    {
        constexpr int64_t soon_done = 0x400000; // of each band
        constexpr int longest = 16;             // that tiles are a multiple of
        int step = 1;
        if (band_.coarse_parts)
            while (step < longest && work / (step * step) > soon_done && 2 * step * band_.zoom <= 0x10000)
                step *= 2;
        return step;
    }

    // The pieces show the same part of a tile.
    void MixPart(const std::vector<DrawnItem>& items, const std::vector<tile_piece>& pieces, int step) const
    {
        const Rect& tile = pieces.front().tile;
        if (common_rect(tile, shown_.Whole()) != tile)
            step = 1; // the last pixels might be left out
        thread_local std::vector<uint32_t> pixels(tile_words), spread(tile_words);
        view_band band;
        band.target = {pixels.data(), reduced_rect(tile, step)};
        band.mapping = &view_reduced_by(step);
        band.filled = true;
        band.relief = band_.relief;
        const Rect needed = step == 1 ? common_rect(pieces.front().sampled, shown_.Whole()) : tile;
        const ColorPass mixing(shown_, band, needed);
        const int64_t mixed = int64_t(rect_height(needed)) * rect_width(needed);
        const Rect area = reduced_rect(needed, step);
        const auto mix = [&]() -> const uint32_t* {
            mixing.DrawAll(items);
            if (step == 1)
                return pixels.data();
            spread_pixels(pixels.data(), step, spread.data());
            return spread.data();
        };
        const auto mix_on = [&](uint32_t ground) {
            for (int v = area.top; v < area.bottom; ++v)
                std::fill_n(band.target.At(area.left, v), rect_width(area), ground);
            return mix();
        };
        if (!shown_.IsHidden()) {
            const uint32_t* const shown = mix_on(view_background_color());
            ShowMixed(pieces, {shown, mixed, step == 1 && !mixing.misses_tiles_});
        } else if (step > 1 || scan_.ShowsPixelsAsTheyAre()) {
            LayCheckerboard(band.target, area, step);
            ShowMixed(pieces, {mix(), mixed, false});
        } else {
            for (const uint32_t paper : checkerboard_colours) // which keeps the size of its squares
                ShowMixed(pieces, {mix_on(paper), mixed, false, paper});
        }
    }

    // Where the window has it, or about there: good enough for a hand that moves something.
    void LayCheckerboard(const view_target& target, const Rect& area, int step) const
    {
        const view_scan window(band_.mapping->picture_to_window, band_.zoom);
        for (int v = area.top; v < area.bottom; ++v)
            for (int h = area.left; h < area.right; ++h) {
                const int x = h * step + step / 2, y = v * step + step / 2;
                *target.At(h, v) = checkerboard_at(int(window.X(x, y) >> 16), int(window.Y(x, y) >> 16));
            }
    }

    // What pieces of the view are drawn from.
    struct MixedSource {
        const uint32_t* mixed; // a tile; null: only the means that are kept
        int64_t pixels_to_read;
        bool is_kept;                    // its means may be
        std::optional<uint32_t> paper{}; // shows only where the checkerboard has this colour
    };

    void ShowMixed(const std::vector<tile_piece>& pieces, const MixedSource& from) const
    {
        share_work(pieces.size(), from.pixels_to_read, [&](size_t i) {
            const tile_piece& part = pieces[i];
            view_piece piece = piece_to_draw(part, from.paper ? ViewMode::CopyOnPaper : ViewMode::Copy);
            piece.tint = from.paper.value_or(0);
            if (from.mixed)
                piece.pixels = {from.mixed, tile_size};
            piece.pixels.rows = std::min(tile_size, shown_.height - part.tile.top);
            piece.pixels.columns = std::min(tile_size, shown_.width - part.tile.left);
            piece.pixels.means = from.is_kept ? part.means.get() : nullptr;
            Composite(piece);
        });
    }

    // What is kept of tiles that show in their whole width, or a place for it.
    void FindMeans(const std::vector<DrawnItem>& items, std::vector<tile_piece>& pieces) const
    {
        if (ShowsMoreThanLayers())
            return;
        const tile_piece* before = nullptr;
        for (tile_piece& part : pieces) {
            const int rows = std::min(tile_size, shown_.height - part.tile.top);
            const int columns = std::min(tile_size, shown_.width - part.tile.left);
            const auto form = sampler_.KeptForm(scan_, rows, columns);
            if (before && before->tile == part.tile)
                part.means = before->means;
            else if (form && rect_width(part.clip) == columns)
                if (const std::optional<TileShares> shares = SharesIn(items, part.tile))
                    part.means = TileMeans::Of(*shares, *form);
            before = &part;
        }
    }

    bool ShowsMoreThanLayers() const
    {
        return shown_.IsHidden() || shown_.composite_hidden || find_shown_mask(&shown_) ||
               effect_preview_tables().active || shows_wet_paint(shown_) ||
               (band_.relief && document_->impasto_map->reflection > 0) ||
               (document_ && !movie_traced_pictures(*document_).empty());
    }

    // Nothing: the look of the tile hangs on more than that.
    std::optional<TileShares> SharesIn(const std::vector<DrawnItem>& items, const Rect& tile) const
    {
        TileShares shares = {{.pixels = cells_below(shown_.pixels, {0, 0}, tile)}};
        if (band_.relief) {
            shares.push_back({.pixels = {}, .modes = hash_of_lights(*document_->impasto_map)});
            AddRelief(shares, shown_.depth_plane, {0, 0}, tile, {});
        }
        const Rect looked_at = band_.relief ? with_neighbours(tile) : tile;
        for (const DrawnItem& drawn : items) {
            const Rect area = common_rect(PlaceOf(drawn), looked_at);
            if (is_empty_rect(area))
                continue;
            if (drawn.IsDrawing() || !AddShares(shares, drawn, area, tile))
                return {};
        }
        return shares;
    }

    bool AddShares(TileShares& shares, const DrawnItem& drawn, const Rect& area, const Rect& tile) const
    {
        const auto& object = static_cast<const layer&>(*drawn.item);
        const bool has_relief = band_.relief && object.depth_method != 0 && database_ref_is_valid(object.depth_plane);
        const TileCells pixels = cells_below(object.pixels, OriginOf(drawn), tile);
        if (shows_wet_paint(object) || (has_relief && object.depth_method == replacing_depth))
            return false;
        const bool is_clear = object.masking_on && !object.masking_inverted && is_clear_below(object.pixels, pixels);
        if (is_clear && !has_relief)
            return true;
        if (object.layer_mask && object.layer_mask->mask_enabled)
            return false;
        const size_t modes = size_t(object.masking_on | object.masking_inverted << 1 | object.path_mode << 2 |
                                    object.path_mode_alt << 3);
        shares.push_back({pixels, area, object.opacity, object.composite_method, modes});
        if (has_relief)
            AddRelief(shares, object.depth_plane, OriginOf(drawn), tile,
                      {{}, area, object.opacity, object.depth_method});
        return true;
    }

    static void AddRelief(TileShares& shares, const picture_database& heights, Point origin, const Rect& tile,
                          TileShare share)
    {
        for (const Point by : {Point{0, 0}, Point{0, -1}, Point{-1, 0}, Point{-1, -1}}) {
            share.pixels = cells_below(heights, origin, moved_rect(tile, by.h, by.v));
            shares.push_back(share);
        }
    }

    void DrawCanvas() const
    {
        const mask_channel* mask = MaskShownAlone();
        const bool preview = ShowsPreview(nullptr);
        const bool wet = shows_wet_paint(shown_);
        const std::vector<const picture*> traced =
            document_ ? movie_traced_pictures(*document_) : std::vector<const picture*>();
        draw_pieces(CanvasPieces(), [&](const tile_piece& part) {
            if (mask) {
                view_piece piece = piece_to_draw(part, preview ? ViewMode::MaskGreyPreview : ViewMode::MaskGrey);
                piece.values = read_mask(*mask, LayerMaskOf(mask), part);
                if (preview)
                    piece.kept = read_kept(*document_, part);
                Composite(piece);
                return;
            }
            const TilePixels tile(shown_.pixels, part);
            if (!tile) {
                misses_tiles_ = true;
                return;
            }
            view_piece piece = piece_to_draw(part, preview && !wet ? ViewMode::CopyPreview : ViewMode::Copy);
            piece.pixels =
                wet ? with_wet_paint(shown_, {}, tile.get(), part, preview ? document_ : nullptr) : tile.get();
            if (!traced.empty())
                piece.pixels = with_traced_frames(piece.pixels, traced, part);
            if (preview)
                piece.kept = read_kept(*document_, part);
            Composite(piece);
        });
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

    std::vector<DrawnItem> DrawnItems() const
    {
        const bool edits_mask = picture_has_shown_mask(&shown_);
        std::vector<DrawnItem> items;
        cruiser_iterator walk(shown_.members, false, true);
        while (cruiser* item = walk.next()) {
            const bool is_current = document_ && item == document_->current_layer;
            const bool drawn = edits_mask ? is_current : !shown_.composite_hidden;
            FitMask(*item);
            if (drawn && !item->IsHidden())
                AddItem(items, *item, walk.effective_selected ? layer_drag_offset() : Point{});
        }
        return items;
    }

    void FitMask(cruiser& item) const
    {
        if (item.layer_mask && (is_drawing(item) || !static_cast<layer&>(item).mask_fit_suspended))
            sync_layer_mask_geometry(&item, shown_.bounds, false);
    }

    void AddItem(std::vector<DrawnItem>& items, cruiser& item, Point dragged) const
    {
        const bool shows_mask = ShowsMask(item);
        if (!document_ || !current_masked_copy(*document_, item)) {
            items.push_back({&item, dragged, shows_mask});
            return;
        }
        for (cruiser* copy = item.masked_copy; copy; copy = shows_mask ? nullptr : copy->masked_copy)
            items.push_back({copy, dragged, shows_mask});
    }

    // The mask itself in place of what it covers, while it is edited.
    bool ShowsMask(const cruiser& item) const
    {
        return document_ && &item == document_->current_layer && item.layer_mask && item.layer_mask->shown &&
               current_item_is_layer_mask(&item, document_);
    }

    Rect PlaceOf(const DrawnItem& drawn) const
    {
        const Rect bounds = drawn.shows_mask ? shown_.bounds : DrawnBounds(*drawn.item);
        return moved_rect(bounds, drawn.dragged.h, drawn.dragged.v);
    }

    static Point OriginOf(const DrawnItem& drawn)
    {
        const auto& object = static_cast<const layer&>(*drawn.item);
        return {int16_t(object.origin_v + drawn.dragged.v), int16_t(object.origin_h + drawn.dragged.h)};
    }

    void DrawItem(const DrawnItem& drawn) const
    {
        if (drawn.IsDrawing()) {
            draw_shape_or_text(*drawn.item, drawn.dragged, visible_, scan_.across_x >> 16, band_.target);
            return;
        }
        const Rect seen = common_rect(PlaceOf(drawn), visible_);
        if (is_empty_rect(seen))
            return;
        const auto& object = static_cast<const layer&>(*drawn.item);
        const std::vector<tile_piece> pieces = pieces_of(seen, OriginOf(drawn), band_);
        if (drawn.shows_mask)
            DrawLayerMask(object, pieces);
        else
            DrawLayerPixels(drawn, pieces);
    }

    static Rect DrawnBounds(const cruiser& item)
    {
        if (is_drawing(item))
            return item.bounds;
        const auto& object = static_cast<const layer&>(item);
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
            layer_float_combine_setup(&object, false, true);
            view_piece piece = piece_to_draw(part, mode);
            piece.values = read_mask(*object.layer_mask, object.layer_mask, part);
            if (mode == ViewMode::MaskCombinePreview)
                piece.kept = read_kept(*document_, part);
            Composite(piece);
        });
    }

    void DrawLayerPixels(const DrawnItem& drawn, const std::vector<tile_piece>& pieces) const
    {
        const auto& object = static_cast<const layer&>(*drawn.item);
        const bool masked = object.layer_mask && object.layer_mask->mask_enabled;
        const bool wet = shows_wet_paint(object), preview = ShowsPreview(&object);
        const ViewMode mode = preview && !wet ? ViewMode::CombinePreview : ViewMode::Combine;
        const bool clear_is_nothing = object.masking_on && !object.masking_inverted && !wet;
        draw_pieces(pieces, [&](const tile_piece& part) {
            const TilePixels tile(object.pixels, part);
            if (!tile)
                misses_tiles_ = true;
            if (!tile || (clear_is_nothing && tile.IsConstant() && tile.ConstantValue() >> 24 == 0xFF))
                return;
            layer_float_combine_setup(&object, false);
            view_piece piece = piece_to_draw(part, mode);
            piece.pixels =
                wet ? with_wet_paint(object, OriginOf(drawn), tile.get(), part, preview ? document_ : nullptr)
                    : tile.get();
            if (masked)
                piece.values =
                    layer_mask_values(*object.layer_mask, moved_rect(part.tile, -drawn.dragged.h, -drawn.dragged.v));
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
    const ViewSampler sampler_{band_.zoom, averaged_zoomed_out_views()};
    const Rect visible_;
    mutable std::atomic<bool> misses_tiles_ = false; // there was no memory for them, or they could not be read
};

} // namespace

void composite_color_pass(picture& shown, const view_band& band)
{
    ColorPass(shown, band, view_shown_part(*band.mapping, band.target.bounds, shown.Whole())).Draw();
}

Point& layer_drag_offset()
{
    static Point offset = {};
    return offset;
}
