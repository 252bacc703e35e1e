#include "tavolin/document/compositing/compositing_passes.h"
#include "tavolin/upcalls/tracing_paper.h"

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
    ColorPass(picture& shown, const ViewBand& band, const Rect& visible)
        : m_shown(shown),
          m_document(shown.is_canvas ? static_cast<canvas*>(&shown) : nullptr),
          m_band(band),
          m_scan(band.mapping->window_to_picture, band.zoom),
          m_visible(visible)
    {
    }

    void Draw()
    {
        if (!m_band.filled)
            FillBackground();
        if (is_empty_rect(m_visible))
            return;
        DrawMixed(drawn_items(m_shown));
    }

private:
    void FillBackground()
    {
        const Rect& bounds = m_band.target.bounds;
        std::fill_n(m_band.target.pixels, size_t(rect_width(bounds)) * rect_height(bounds), view_background_color());
    }

    void Composite(const ViewPiece& piece) const { composite_view_rect(piece, m_scan, m_band.target); }

    void DrawMixed(const std::vector<DrawnItem>& items) const
    {
        const std::vector<std::vector<DrawnItem>> rows = RowsOfTiles(items);
        const auto row_of = [&](const TilePiece& piece) -> const std::vector<DrawnItem>& {
            return rows[size_t(piece.row - m_visible.top / tile_size)];
        };
        std::vector<TilePiece> pieces = PiecesToMix(), kept;
        FindMeans(row_of, pieces);
        std::vector<std::vector<TilePiece>> parts; // of tiles, that have to be mixed
        int64_t pixels = 0;
        for (TilePiece& piece : pieces) {
            if (piece.means && m_sampler.AreKept(*piece.means, m_scan.From(piece.tile.left, piece.tile.top), piece.area,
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
            for (const std::vector<TilePiece>& part : parts)
                m_band.coarse_parts->push_back(part.front().tile);
        const Rect& window = m_band.target.bounds;
        share_work(parts.size(), pixels + int64_t(rect_height(window)) * rect_width(window),
                   [&](size_t i) { MixPart(row_of(parts[i].front()), parts[i], step); });
    }

    // What reaches each visible row of tiles, or the pixels around it: no tile has to ask thousands of small shapes.
    std::vector<std::vector<DrawnItem>> RowsOfTiles(const std::vector<DrawnItem>& items) const
    {
        const int first = m_visible.top / tile_size, last = (m_visible.bottom - 1) / tile_size;
        std::vector<std::vector<DrawnItem>> rows(size_t(last - first + 1));
        for (const DrawnItem& drawn : items) {
            const Rect place = drawn.PlaceOn(m_shown);
            for (int row = first; row <= last; ++row)
                if (place.top <= (row + 1) * tile_size && place.bottom >= row * tile_size)
                    rows[size_t(row - first)].push_back(drawn);
        }
        return rows;
    }

    // The parts of tiles that are mixed at once. Where few tiles fill the window, there are still some for each thread.
    std::vector<TilePiece> PiecesToMix() const
    {
        const int rows = int(std::clamp<int64_t>(int64_t(tile_size) * 0x10000 / m_band.zoom, 1, tile_size));
        std::vector<TilePiece> pieces;
        for (int top = m_visible.top / rows * rows; top < m_visible.bottom; top += rows) {
            const Rect strip = {int16_t(top), m_visible.left, to_short(top + rows), m_visible.right};
            std::ranges::move(pieces_of(common_rect(strip, m_visible), {0, 0}, m_band), std::back_inserter(pieces));
        }
        return pieces;
    }

    // From one pixel to the next that is mixed, both ways: a hand that moves a layer or a slider doesn't wait for all.
    int StepFor(int64_t work) const
    {
        constexpr int64_t soon_done = 0x400000; // of each band
        constexpr int longest = 16;             // that tiles are a multiple of
        int step = 1;
        if (m_band.coarse_parts)
            while (step < longest && work / (step * step) > soon_done && 2 * step * m_band.zoom <= 0x10000)
                step *= 2;
        return step;
    }

    // On pixels of the picture, one of some.
    ViewBand BandToMix(const ViewTarget& target, int step) const
    {
        ViewBand band;
        band.target = target;
        band.mapping = &view_reduced_by(step);
        band.filled = true;
        band.relief = m_band.relief;
        band.alone = m_band.alone;
        return band;
    }

    // Where the window shows the picture pixel by pixel, it is mixed there.
    void MixInWindow(const std::vector<DrawnItem>& items, const Rect& part) const
    {
        const int h = int(m_scan.X(0, 0) >> 16), v = int(m_scan.Y(0, 0) >> 16);
        const ViewBand band = BandToMix({m_band.target.pixels, moved_rect(m_band.target.bounds, h, v)}, 1);
        const Rect area = common_rect(part, band.target.bounds);
        if (is_empty_rect(area)) // only neighbours of what is shown
            return;
        if (m_shown.IsHidden())
            LayCheckerboard(band.target, area, 1);
        else
            FillGround(band.target, area, view_background_color());
        mix_layers(m_shown, items, band, area);
    }

    static void FillGround(const ViewTarget& target, const Rect& area, uint32_t ground)
    {
        for (int v = area.top; v < area.bottom; ++v)
            std::fill_n(target.At(area.left, v), rect_width(area), ground);
    }

    // The pieces show the same part of a tile.
    void MixPart(const std::vector<DrawnItem>& items, const std::vector<TilePiece>& pieces, int step) const
    {
        if (step == 1 && m_scan.ShowsPixelsAsTheyAre())
            return MixInWindow(items, pieces.front().clip);
        const Rect& tile = pieces.front().tile;
        if (common_rect(tile, m_shown.Whole()) != tile)
            step = 1; // the last pixels might be left out
        thread_local std::vector<uint32_t> pixels(tile_words), spread(tile_words);
        const ViewBand band = BandToMix({pixels.data(), reduced_rect(tile, step)}, step);
        const Rect needed = step == 1 ? common_rect(pieces.front().sampled, m_shown.Whole()) : tile;
        const int64_t mixed = int64_t(rect_height(needed)) * rect_width(needed);
        const Rect area = reduced_rect(needed, step);
        bool is_complete = true;
        const auto mix = [&]() -> const uint32_t* {
            is_complete = mix_layers(m_shown, items, band, needed);
            if (step == 1)
                return pixels.data();
            spread_pixels(pixels.data(), step, spread.data());
            return spread.data();
        };
        const auto mix_on = [&](uint32_t ground) {
            FillGround(band.target, area, ground);
            return mix();
        };
        if (!m_shown.IsHidden()) {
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
    void LayCheckerboard(const ViewTarget& target, const Rect& area, int step) const
    {
        const ViewScan window(m_band.mapping->picture_to_window, m_band.zoom);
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

    void ShowMixed(const std::vector<TilePiece>& pieces, const MixedSource& from) const
    {
        share_work(pieces.size(), from.pixels_to_read, [&](size_t i) {
            const TilePiece& part = pieces[i];
            ViewPiece piece = piece_to_draw(part, from.paper ? ViewMode::CopyOnPaper : ViewMode::Copy);
            piece.tint = from.paper.value_or(0);
            if (from.mixed)
                piece.pixels = {from.mixed, tile_size};
            piece.pixels.rows = std::min(tile_size, m_shown.height - part.tile.top);
            piece.pixels.columns = std::min(tile_size, m_shown.width - part.tile.left);
            piece.pixels.corner = piece.corner;
            piece.pixels.means = from.is_kept ? part.means.get() : nullptr;
            Composite(piece);
        });
    }

    // What is kept of tiles that show in their whole width, or a place for it.
    template <class RowOf>
    void FindMeans(const RowOf& row_of, std::vector<TilePiece>& pieces) const
    {
        if (ShowsMoreThanLayers())
            return;
        const TilePiece* before = nullptr;
        for (TilePiece& part : pieces) {
            const int rows = std::min(tile_size, m_shown.height - part.tile.top);
            const int columns = std::min(tile_size, m_shown.width - part.tile.left);
            const auto form = m_sampler.KeptForm(m_scan, {part.tile.top, part.tile.left}, rows, columns);
            if (before && before->tile == part.tile)
                part.means = before->means;
            else if (form && rect_width(part.clip) == columns)
                if (const std::optional<TileShares> shares = SharesIn(row_of(part), part.tile))
                    part.means = TileMeans::Of(*shares, *form);
            before = &part;
        }
    }

    bool ShowsMoreThanLayers() const
    {
        return m_shown.IsHidden() || m_shown.composite_hidden || find_shown_mask(&m_shown) ||
               effect_preview_tables().active || shows_wet_paint(m_shown) ||
               (m_band.relief && m_document->impasto_map->reflection > 0) ||
               (m_document && !m_band.alone && !movie_traced_pictures(*m_document).empty());
    }

    // Nothing: the look of the tile hangs on more than that.
    std::optional<TileShares> SharesIn(const std::vector<DrawnItem>& items, const Rect& tile) const
    {
        TileShares shares = {{.pixels = cells_below(m_shown.pixels, {0, 0}, tile)}};
        if (m_band.relief) {
            shares.push_back({.pixels = {}, .modes = hash_of_lights(*m_document->impasto_map)});
            AddRelief(shares, m_shown.depth_plane, {0, 0}, tile, {});
        }
        const Rect looked_at = m_band.relief ? with_neighbours(tile) : tile;
        for (const DrawnItem& drawn : items) {
            const Rect area = common_rect(drawn.PlaceOn(m_shown), looked_at);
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
        const bool has_relief = m_band.relief && object.depth_method != 0 && database_ref_is_valid(object.depth_plane);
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

    picture& m_shown;
    canvas* const m_document; // null for a picture that is not one
    const ViewBand& m_band;
    const ViewScan m_scan;
    const ViewSampler m_sampler{m_band.zoom, averaged_zoomed_out_views()};
    const Rect m_visible;
};

} // namespace

void composite_color_pass(picture& shown, const ViewBand& band)
{
    ColorPass(shown, band, view_shown_part(*band.mapping, band.target.bounds, shown.Whole())).Draw();
}

Point shown_drag_offset(const canvas& document)
{
    return document.view ? document.view->layer_drag_offset : Point{};
}
