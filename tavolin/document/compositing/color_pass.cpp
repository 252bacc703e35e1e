#include "tavolin/document/compositing/compositing_passes.h"

#include "platform/renderer/impasto.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/compositing/layer_mixing.h"
#include "tavolin/document/compositing/relief_weight.h"
#include "tavolin/document/compositing/tile_pieces.h"
#include "tavolin/document/compositing/view_rendering.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/io/movies/movie.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <memory>
#include <optional>
#include <string_view>
#include <utility>

namespace
{

size_t hash_of_lights(const CEmap& map)
{
    char packed[CEmap::packed_size];
    map.pack_emap_impasto(packed);
    return std::hash<std::string_view>()({packed, sizeof packed});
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

// Layers that are reduced one by one show other colours than they have together: a pixel half covered by dark dye is
// not one that is covered by lighter dye. And shapes and letters that are drawn into an enlarged view are sharper than
// in any file. So all are mixed as they are, and the view shows the result.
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
        DrawMixed(drawn_items(shown_));
    }

private:
    void FillBackground()
    {
        const Rect& bounds = band_.target.bounds;
        std::fill_n(band_.target.pixels, size_t(rect_width(bounds)) * rect_height(bounds), view_background_color());
    }

    void Composite(const view_piece& piece) const { composite_view_rect(piece, scan_, band_.target); }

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

    // On pixels of the picture, one of some.
    view_band BandToMix(const view_target& target, int step) const
    {
        view_band band;
        band.target = target;
        band.mapping = &view_reduced_by(step);
        band.filled = true;
        band.relief = band_.relief;
        return band;
    }

    // Where the window shows the picture pixel by pixel, it is mixed there.
    void MixInWindow(const std::vector<DrawnItem>& items, const Rect& part) const
    {
        const int h = int(scan_.X(0, 0) >> 16), v = int(scan_.Y(0, 0) >> 16);
        const view_band band = BandToMix({band_.target.pixels, moved_rect(band_.target.bounds, h, v)}, 1);
        const Rect area = common_rect(part, band.target.bounds);
        if (is_empty_rect(area)) // only neighbours of what is shown
            return;
        if (shown_.IsHidden())
            LayCheckerboard(band.target, area, 1);
        else
            FillGround(band.target, area, view_background_color());
        mix_layers(shown_, items, band, area);
    }

    static void FillGround(const view_target& target, const Rect& area, uint32_t ground)
    {
        for (int v = area.top; v < area.bottom; ++v)
            std::fill_n(target.At(area.left, v), rect_width(area), ground);
    }

    // The pieces show the same part of a tile.
    void MixPart(const std::vector<DrawnItem>& items, const std::vector<tile_piece>& pieces, int step) const
    {
        if (step == 1 && scan_.ShowsPixelsAsTheyAre())
            return MixInWindow(items, pieces.front().clip);
        const Rect& tile = pieces.front().tile;
        if (common_rect(tile, shown_.Whole()) != tile)
            step = 1; // the last pixels might be left out
        thread_local std::vector<uint32_t> pixels(tile_words), spread(tile_words);
        const view_band band = BandToMix({pixels.data(), reduced_rect(tile, step)}, step);
        const Rect needed = step == 1 ? common_rect(pieces.front().sampled, shown_.Whole()) : tile;
        const int64_t mixed = int64_t(rect_height(needed)) * rect_width(needed);
        const Rect area = reduced_rect(needed, step);
        bool is_complete = true;
        const auto mix = [&]() -> const uint32_t* {
            is_complete = mix_layers(shown_, items, band, needed);
            if (step == 1)
                return pixels.data();
            spread_pixels(pixels.data(), step, spread.data());
            return spread.data();
        };
        const auto mix_on = [&](uint32_t ground) {
            FillGround(band.target, area, ground);
            return mix();
        };
        if (!shown_.IsHidden()) {
            const uint32_t* const shown = mix_on(view_background_color());
            ShowMixed(pieces, {shown, mixed, step == 1 && is_complete});
        } else if (step > 1) {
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
            const Rect area = common_rect(drawn.PlaceOn(shown_), looked_at);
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
        const TileCells pixels = cells_below(object.pixels, drawn.Origin(), tile);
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
            AddRelief(shares, object.depth_plane, drawn.Origin(), tile,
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

    picture& shown_;
    canvas* const document_; // null for a picture that is not one
    const view_band& band_;
    const view_scan scan_;
    const ViewSampler sampler_{band_.zoom, averaged_zoomed_out_views()};
    const Rect visible_;
};

} // namespace

void composite_color_pass(picture& shown, const view_band& band)
{
    ColorPass(shown, band, view_shown_part(*band.mapping, band.target.bounds, shown.Whole())).Draw();
}

Point shown_drag_offset(const canvas& document)
{
    return document.view ? document.view->layer_drag_offset : Point{};
}
