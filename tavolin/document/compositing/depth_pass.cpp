#include "tavolin/document/compositing/compositing_passes.h"

#include "platform/renderer/depth.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/shape_text_drawing.h"
#include "tavolin/document/compositing/tile_pieces.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/rects.h"

#include <algorithm>
#include <array>
#include <bit>
#include <vector>

namespace
{

void draw_layer_depth(const layer& object, Point dragged, const Rect& visible, const ViewScan& scan,
                      const ViewBand& band)
{
    const Rect seen = common_rect(moved_rect(object.bounds, dragged.h, dragged.v), visible);
    if (is_empty_rect(seen))
        return;
    const bool by_coverage = ReliefWeight(object).by_coverage && database_ref_is_valid(object.pixels);
    const Point origin = {int16_t(object.origin_v + dragged.v), int16_t(object.origin_h + dragged.h)};
    draw_pieces(pieces_of(seen, origin, band), [&](const TilePiece& part) {
        const TilePixels depth(object.depth_plane, part);
        if (!depth)
            return;
        depth_combine_setup(object.depth_method);
        ViewPiece piece = piece_to_draw(part, ViewMode::DepthCombine);
        piece.pixels = depth.get();
        piece.weight = ReliefWeight(object);
        if (object.layer_mask && object.layer_mask->mask_enabled)
            piece.values = layer_mask_values(*object.layer_mask, moved_rect(part.tile, -dragged.h, -dragged.v));
        if (!by_coverage) {
            composite_view_rect(piece, scan, band.target);
            return;
        }
        const TilePixels pixels(object.pixels, part);
        piece.second = pixels.get();
        composite_view_rect(piece, scan, band.target);
    });
}

void light_part(const canvas& document, const ViewBand& band, const Rect& part)
{
    const Rect measured = common_rect(with_neighbours(part), document.Whole());
    thread_local std::vector<uint32_t> heights;
    heights.resize(std::max(heights.size(), size_t(rect_width(measured)) * size_t(rect_height(measured))));
    ViewBand depth;
    depth.target = {heights.data(), measured};
    depth.mapping = &view_reduced_by(1);
    composite_depth_pass(document, *band.relief, depth);

    ViewRelief relief;
    relief.area = band.target.bounds;
    relief.clip = part;
    relief.corner = {measured.top, measured.left};
    relief.depth = {heights.data(), rect_width(measured)};
    relief.map = document.impasto_map.get();
    composite_view_relief(relief, ViewScan(band.mapping->window_to_picture, band.zoom), band.target);
}

} // namespace

void composite_relief_pass(canvas& document, const ViewBand& band, const Rect& visible)
{
    const int height = rect_height(visible);
    const int rows = height <= tile_size ? height : 64; // of a part: small enough for all threads
    share_work(size_t((height + rows - 1) / rows), int64_t(height) * rect_width(visible), [&](size_t i) {
        const int top = visible.top + int(i) * rows;
        light_part(document, band,
                   {int16_t(top), visible.left, int16_t(std::min<int>(top + rows, visible.bottom)), visible.right});
    });
}

const ViewMapping& view_reduced_by(int divisor)
{
    static const auto mappings = [] {
        std::array<ViewMapping, 5> made;
        for (size_t i = 0; i < made.size(); ++i)
            set_view_mapping(made[i], {0, 0}, {0, 0}, 0x10000 >> i, {});
        return made;
    }();
    return mappings[size_t(std::countr_zero(unsigned(divisor)))];
}

void composite_depth_pass(const canvas& document, const std::vector<RaisedLayer>& raised, const ViewBand& band)
{
    const Rect& bounds = band.target.bounds;
    if (!band.filled)
        std::fill_n(band.target.pixels, size_t(rect_width(bounds)) * rect_height(bounds), flat_composed_depth);
    const Rect visible = view_shown_part(*band.mapping, bounds, document.Whole());
    if (is_empty_rect(visible))
        return;

    const ViewScan scan(band.mapping->window_to_picture, band.zoom);
    if (!document.IsHidden() && database_ref_is_valid(document.depth_plane))
        draw_pieces(pieces_of(visible, {0, 0}, band), [&](const TilePiece& part) {
            const TilePixels depth(document.depth_plane, part);
            if (!depth)
                return;
            ViewPiece piece = piece_to_draw(part, ViewMode::DepthAdd);
            piece.pixels = depth.get();
            composite_view_rect(piece, scan, band.target);
        });

    for (const RaisedLayer& each : raised)
        draw_layer_depth(*each.object, each.dragged, visible, scan, band);
}

std::vector<RaisedLayer> raised_layers(canvas& document)
{
    std::vector<RaisedLayer> raised;
    const Point offset = shown_drag_offset(document);
    cruiser_iterator walk(document.members, false, true);
    while (const cruiser* item = walk.next()) {
        const Point dragged = walk.is_selected(*item) ? offset : Point{};
        if (item->IsHidden() || is_drawing(*item))
            continue;
        const auto& object = static_cast<const layer&>(*item);
        if (database_ref_is_valid(object.depth_plane))
            raised.push_back({&object, dragged});
    }
    return raised;
}
