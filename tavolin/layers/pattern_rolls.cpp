#include "tavolin/layers/pattern_rolls.h"

#include "bristlon/host/canvas_reach.h"
#include "bristlon/wet/digital_wet.h"
#include "riplib/picture_database.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/layer_combine.h"
#include "tavolin/document/fitted_bounds.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/pixels/quad_mapping.h"
#include "tavolin/document/plugin_layer.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/thumbnail_cache.h"
#include "tavolin/layers/layer_databases.h"
#include "tavolin/layers/wet/water_color_layer.h"
#include "tavolin/undo/undo_changes.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/upcalls/drawn_layers.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <new>
#include <optional>
#include <span>
#include <vector>

using bristlon::place_in_pattern;

namespace
{

bool lies_in(const Rect& area, const Rect& whole)
{
    return common_rect(area, whole) == area;
}

bool has_own_paint(const cruiser& item)
{
    return is_painted_layer(item) && !is_reference_layer(static_cast<const layer&>(item));
}

void collect_painted(cruiser& item, std::vector<layer*>& found)
{
    if (has_own_paint(item))
        found.push_back(&static_cast<layer&>(item));
    if (is_container(item))
        for (cruiser& member : list_members<cruiser>(static_cast<cruiser_group&>(item).members))
            collect_painted(member, found);
}

// --- Paint beyond the tile

// Where a layer is painted, in cells: strokes that go over the edge have copies on the other side, with another grain.
class PaintedCells
{
public:
    PaintedCells(const canvas& document, const layer& painted)
        : m_document(document),
          m_columns(document.width / side + 1),
          m_cells(size_t(m_columns) * size_t(document.height / side + 1))
    {
        for_painted_pixels(painted, common_rect(document.Whole(), extent_of(painted)),
                           [this](int h, int v) { m_cells[CellAt(h, v)] = true; });
    }

    bool IsNear(int h, int v) const
    {
        for (const int down : {0, -side, side})
            for (const int across : {0, -side, side}) {
                const Point there = place_in_pattern(m_document, h + across, v + down);
                if (m_cells[CellAt(there.h, there.v)])
                    return true;
            }
        return false;
    }

    static Rect extent_of(const layer& painted)
    {
        return moved_rect(painted.Whole(), painted.origin_h, painted.origin_v);
    }

    template <class Visit>
    static void for_painted_pixels(const layer& painted, const Rect& area, const Visit& visit)
    {
        const uint32_t clear = painted.pixels->GetConstValue() >> 24;
        std::vector<uint32_t> row(size_t(std::max(rect_width(area), 0)));
        for (int v = area.top; v < area.bottom && !row.empty(); ++v) {
            painted.pixels->pb_get(v - painted.origin_v, area.left - painted.origin_h, int(row.size()), row.data());
            for (size_t i = 0; i < row.size(); ++i)
                if (row[i] >> 24 != clear)
                    visit(area.left + int(i), v);
        }
    }

private:
    static constexpr int side = 8;

    size_t CellAt(int h, int v) const { return size_t(v / side) * size_t(m_columns) + size_t(h / side); }

    const canvas& m_document;
    const int m_columns;
    std::vector<bool> m_cells;
};

bool has_paint_that_the_pattern_lacks(const canvas& document, const layer& painted, const Rect& area)
{
    const PaintedCells shown(document, painted);
    const Rect whole = document.Whole();
    bool lacks = false;
    PaintedCells::for_painted_pixels(painted, area, [&](int h, int v) {
        lacks = lacks || (!MacPtInRect({int16_t(v), int16_t(h)}, &whole) && !shown.IsNear(h, v));
    });
    return lacks;
}

// --- Rolling

// Values of the tile and those around it, row by row as they lie in an area after the move. Those that are not `held`
// are `beyond`.
template <class Value, class Read, class Write>
void roll_rows(const canvas& document, const Rect& area, Point way, const Rect& held, Value beyond, const Read& read,
               const Write& write)
{
    std::vector<Value> row(size_t(rect_width(area)));
    for (int v = area.top; v < area.bottom; ++v) {
        const auto read_run = [&](int y, int x, int count, Value* values) {
            std::fill_n(values, count, beyond);
            const int first = std::max<int>(x, held.left), end = std::min<int>(x + count, held.right);
            if (y >= held.top && y < held.bottom && first < end)
                read(y, first, end - first, values + first - x);
        };
        bristlon::read_pattern(document, v - way.v, area.left - way.h, int(row.size()), row.data(), read_run);
        write(v, row);
    }
}

void roll_mask(const canvas& document, layer_mask_channel& mask, Point way)
{
    const std::unique_ptr<layer_mask_channel, void (*)(layer_mask_channel*)> before(duplicate_layer_mask(mask),
                                                                                    dispose_detached_layer_mask);
    const Rect whole = document.Whole();
    if (!before || !set_layer_mask_area(mask, whole))
        throw std::bad_alloc();
    const auto read = [&](int v, int h, int count, uint8_t* values) {
        read_layer_mask_block(*before, {int16_t(v), int16_t(h), int16_t(v + 1), int16_t(h + count)}, values);
    };
    roll_rows<uint8_t>(document, whole, way, whole, 0, read, [&](int v, const std::vector<uint8_t>& row) {
        mask.database->pb_put_mask_packed(v, 0, int(row.size()), row.data());
    });
    mask.mask_origin = mask.mask_area = whole;
    forget_thumbnails(&mask);
}

void roll_layer(canvas& document, layer& object, Point way)
{
    sync_layer_mask_geometry(&object, document.bounds, true);
    const Rect whole = document.Whole(), before = PaintedCells::extent_of(object), held = common_rect(before, whole);
    const bool has_room_all_over =
        rect_width(object.bounds) >= document.width && rect_height(object.bounds) >= document.height;
    const int edge = object.extendable ? layer_margin : 0;
    const auto side = [edge](int length) {
        return edge ? (length + 2 * edge + tile_size - 1) / tile_size * tile_size : length;
    };
    LayerDatabases wanted = {side(document.height), side(document.width), {int16_t(-edge), int16_t(-edge)}, {}, {}};
    // Watercolor flows on over the edge, where it would dry as a rim.
    water_color_layer* const wet = as_water_color(&object);
    const Rect area = wet ? moved_rect({0, 0, int16_t(wanted.height), int16_t(wanted.width)}, -edge, -edge) : whole;
    const int left = edge + area.left;
    wanted.fill_plane = [&](int, const picture_database& from, const picture_database& to) {
        const uint32_t constant = from->GetConstValue();
        const auto read = [&](int v, int h, int count, uint32_t* pixels) {
            from->pb_get(v - before.top, h - before.left, count, pixels);
        };
        roll_rows(document, area, way, held, constant, read, [&](int v, const std::vector<uint32_t>& row) {
            const auto is_painted = [constant](uint32_t pixel) { return pixel != constant; };
            const auto first = std::ranges::find_if(row, is_painted); // empty tiles take no memory
            const auto end = std::find_if(row.rbegin(), std::make_reverse_iterator(first), is_painted).base();
            if (first != end)
                to->pb_put(v + edge, left + int(first - row.begin()), int(end - first), &*first);
        });
        return true;
    };
    wanted.fill_channel = [&](const picture_database& from, const picture_database& to) {
        const auto read = [&](int v, int h, int count, uint8_t* values) {
            from->pb_get_mask_packed(v - before.top, h - before.left, count, values, false);
        };
        roll_rows(document, area, way, held, uint8_t(from->GetConstValue()), read,
                  [&](int v, const auto& row) { to->pb_put_mask_packed(v + edge, left, int(row.size()), row.data()); });
        return true;
    };
    std::optional<UndoRecordingPause> keeps_it;
    if (undo_step_keeps_all_of(object)) // while it is dragged, or an arrow key repeats
        keeps_it.emplace();
    if (!replace_layer_databases(object, wanted))
        throw std::bad_alloc();
    move_outlines(object, before.left + way.h + edge, before.top + way.v + edge);
    object.content_h = object.content_v = int16_t(edge);
    object.bounds = area;
    if (object.layer_mask)
        roll_mask(document, *object.layer_mask, way);
    if (!has_room_all_over)
        layer_content_bounds(&object, false);
    if (object.digital_wet)
        object.digital_wet->SetWetRect(&object);
    if (wet)
        wet->FindWetArea();
    forget_thumbnails(&object);
}

// What isn't painted can't be in two places: it is cut at an edge.
void carry_in_pattern(canvas& document, cruiser& item, Point way)
{
    const Rect bounds = get_layer_bounds(item);
    if (item.type == CruiserType::PlugIn && lies_in(document.Whole(), bounds))
        return; // it changes what lies below, wherever that goes
    const int h = (bounds.left + bounds.right) / 2 + way.h, v = (bounds.top + bounds.bottom) / 2 + way.v;
    const Point middle = place_in_pattern(document, h, v);
    const int dh = way.h + middle.h - h, dv = way.v + middle.v - v;
    offset_layer(&document, &item, dh, dv);
    undo_entry_add_layer_offset(&item, to_short(dh), to_short(dv));
}

void roll_item(canvas& document, cruiser& item, Point way)
{
    const bool is_group = item.type == CruiserType::Group;
    if (!is_group && !has_own_paint(item))
        return carry_in_pattern(document, item, way);
    if (!is_group)
        roll_layer(document, static_cast<layer&>(item), way);
    if (is_container(item))
        for (cruiser& member : list_members<cruiser>(static_cast<cruiser_group&>(item).members))
            roll_item(document, member, way);
}

// --- Paint that comes in

// From the tile to each of its repeats that an area reaches. The tile itself comes last.
std::vector<Point> ways_to_repeats(const canvas& document, const Rect& area)
{
    std::vector<Point> ways;
    const auto first = [](int place, int size) { return place - wrapped(place, size); };
    const int width = document.width, height = document.height;
    const auto add = [&ways](int v, int h) {
        if (v != 0 || h != 0)
            ways.push_back({int16_t(v), int16_t(h)});
    };
    if (document.wrap_kind == WrapKind::ShiftedColumns) {
        for (int h = first(area.left, width); h < area.right; h += width) {
            const int shift = h / width * document.wrap_shift;
            for (int v = shift + first(area.top - shift, height); v < area.bottom; v += height)
                add(v, h);
        }
    } else {
        for (int v = first(area.top, height); v < area.bottom; v += height) {
            const int shift = document.wrap_kind == WrapKind::ShiftedRows ? v / height * document.wrap_shift : 0;
            for (int h = shift + first(area.left - shift, width); h < area.right; h += width)
                add(v, h);
        }
    }
    ways.push_back({});
    return ways;
}

// Sides of a quad that lay on opposite edges of the tile may meet again, as when it was skewed. Upright and
// level ones lie between pixels.
bool has_slanted_seam(const canvas& document, const transform_quad& quad)
{
    const auto in_tile = [&](quad_point corner) {
        return place_in_pattern(document, int(std::lround(corner.x)), int(std::lround(corner.y)));
    };
    const auto is_slanted = [](quad_point side) { return side.x != 0 && side.y != 0; };
    const quad_point start = quad.corners[0], across = quad.corners[1] - start, down = quad.corners[3] - start;
    return (is_slanted(down) && in_tile(start) == in_tile(start + across)) ||
           (is_slanted(across) && in_tile(start) == in_tile(start + down));
}

// There repeats share the pixels between them, and none lies upon another.
bool sides_meet(const QuadMapping& quad, int v, int h, std::span<const Point> ways)
{
    constexpr float rounding = 0.01f;
    float covered = 0;
    for (auto way = ways.rbegin(); way != ways.rend() && covered < 1 + rounding; ++way)
        covered += quad.Find({h + way->h + 0.5, v + way->v + 0.5}, 1).coverage;
    return covered < 1 + rounding;
}

// More opaque, so that paint which is laid on it hides nothing of it.
uint32_t beside_paint(uint32_t below, uint32_t paint)
{
    const uint32_t opacity = std::min((255 - (below >> 24)) * 255 / (paint >> 24), 255u);
    return (below & 0xFFFFFF) | (255 - opacity) << 24;
}

// Neighbouring pixels of a row.
struct PaintRun {
    std::span<uint32_t> colours, heights;

    PaintRun Part(int first, int count) const
    {
        return {colours.subspan(size_t(first), size_t(count)), heights.subspan(size_t(first), size_t(count))};
    }
};

// One repeat above those before it. `sides_meet_at` is asked for pixels that it shares with them.
template <class SidesMeetAt>
void lay_repeat(const PaintRun& below, const PaintRun& repeat, bool is_dye, uint32_t flat,
                const SidesMeetAt& sides_meet_at)
{
    const auto is_partly_clear = [](uint32_t pixel) { return pixel >= 0x01000000 && pixel < clear_pixel; };
    for (size_t i = 0; i < repeat.colours.size(); ++i) {
        const uint32_t paint = repeat.colours[i], height = repeat.heights[i];
        if (paint >= clear_pixel)
            continue;
        uint32_t &colour_below = below.colours[i], &height_below = below.heights[i];
        const bool meets = is_partly_clear(colour_below) && is_partly_clear(paint) && sides_meet_at(i);
        if (meets && !is_dye)
            colour_below = beside_paint(colour_below, paint);
        // Each side is as much lower there as it covers less of the pixel: only together are they as high as the paint.
        height_below = meets ? height_below + height - flat : height;
    }
    const auto lay = is_dye ? lay_dye_on_dye : lay_paint_on_clear;
    lay(below.colours.data(), repeat.colours.data(), int(repeat.colours.size()), 0xFFFF);
}

// Into the tile's own place in the layer.
void lay_repeats(const canvas& document, layer& painted, const transform_quad& quad)
{
    const Rect held = PaintedCells::extent_of(painted);
    const std::vector<Point> ways = ways_to_repeats(document, held);
    const QuadMapping mapping(quad);
    const bool has_seam = has_slanted_seam(document, quad);
    const bool is_dye = painted.composite_method == dye_method;
    const bool has_relief = database_ref_is_valid(painted.depth_plane);
    const uint32_t flat = has_relief ? painted.depth_plane->GetConstValue() : 0;
    const size_t width = size_t(document.width);
    std::vector<uint32_t> colours(width), relief(width), part(width), part_relief(width);
    for (int v = 0; v < document.height; ++v) {
        std::ranges::fill(colours, clear_pixel);
        std::ranges::fill(relief, flat);
        for (const Point& way : ways) {
            const int first = std::max(held.left - way.h, 0), end = std::min<int>(held.right - way.h, document.width);
            if (v + way.v < held.top || v + way.v >= held.bottom || first >= end)
                continue;
            const int row = v + way.v - held.top, column = first + way.h - held.left, count = end - first;
            painted.pixels->pb_get(row, column, count, part.data());
            if (has_relief)
                painted.depth_plane->pb_get(row, column, count, part_relief.data());
            const auto sides_meet_at = [&](size_t i) {
                return has_seam && sides_meet(mapping, v, first + int(i), {ways.data(), &way + 1});
            };
            lay_repeat(PaintRun{colours, relief}.Part(first, count), PaintRun{part, part_relief}.Part(0, count), is_dye,
                       flat, sides_meet_at);
        }
        painted.pixels->pb_put(v - held.top, -held.left, document.width, colours.data());
        if (has_relief)
            painted.depth_plane->pb_put(v - held.top, -held.left, document.width, relief.data());
    }
}

} // namespace

bool bring_into_tile(canvas& document, layer& painted, const transform_quad& quad)
{
    const Rect whole = document.Whole(), held = PaintedCells::extent_of(painted);
    if (lies_in(fitted_bounds(painted, document), whole))
        return true;
    const UndoRecordingPause pause; // no step knows the layer yet
    if (!lies_in(whole, held) && !set_layer_area(painted, united_rects(held, whole)))
        return false;
    lay_repeats(document, painted, quad);
    if (!set_layer_area(painted, whole))
        return false;
    fit_new_layer(document, painted);
    return true;
}

bool repeats_beyond_tile(const canvas& document, const layer& painted)
{
    if (!document.wrap_on || !has_own_paint(painted))
        return false;
    const Rect area = fitted_bounds(painted, document);
    return !lies_in(area, document.Whole()) && !has_paint_that_the_pattern_lacks(document, painted, area);
}

bool rolls_over_edges(const canvas& document, cruiser& moved, int dh, int dv)
{
    if (!document.wrap_on)
        return false;
    std::vector<layer*> painted;
    collect_painted(moved, painted);
    const Rect whole = document.Whole();
    bool leaves = false;
    for (layer* const object : painted) {
        const Rect area = painted_bounds(document, *object);
        leaves = leaves || !lies_in(area, whole) || !lies_in(moved_rect(area, dh, dv), whole);
        if (!lies_in(area, whole) && has_paint_that_the_pattern_lacks(document, *object, area))
            return false;
    }
    return leaves;
}

void roll_in_pattern(canvas& document, cruiser& moved, int dh, int dv)
{
    // Undo comes to the first of them when all is as it was, and Redo to the last.
    cruiser* const outermost = find_top_level_ancestor(document, &moved);
    const auto refresh_groups = [outermost] {
        if (!outermost || outermost->type != CruiserType::Group)
            return;
        auto* const group = static_cast<cruiser_group*>(outermost);
        update_group_bounds(*group);
        undo_entry_add_group_refresh(group);
    };
    refresh_groups();
    roll_item(document, moved, {int16_t(dv), int16_t(dh)});
    refresh_groups();
}
