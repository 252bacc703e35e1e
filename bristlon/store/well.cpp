#include "bristlon/store/well.h"

#include "bristlon/engine/buffers.h"
#include "bristlon/engine/clone_color.h"
#include "bristlon/engine/dab_loop.h"
#include "bristlon/engine/state.h"
#include "bristlon/host/canvas_reach.h"
#include "bristlon/host/channel.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/shared/pixels.h"
#include "bristlon/store/clone.h"
#include "bristlon/store/selected_area.h"
#include "bristlon/store/source_area.h"
#include "bristlon/store/store_row.h"
#include "bristlon/store/well_block.h"
#include "bristlon/store/well_steps.h"
#include "riplib/rip.h"

using namespace bristlon;

namespace
{

// Where the well fills itself from, when the user chose a place.
struct LoadingPoint {
    Point where = {};
    PictureRecord* document = nullptr; // null: the one that is painted
    bool armed = false;
};
LoadingPoint loading;

Point in_stroke_layer(Point in_document)
{
    const Point origin = painted_origin();
    return {int16_t(in_document.v - origin.v), int16_t(in_document.h - origin.h)};
}

int well_stride()
{
    return context.well_buff_rect->right - context.well_buff_rect->left;
}

// The cell of the well that a dab's corner falls on.
uint32_t* well_cell(std::vector<uint32_t>& well, const DabMask& dab)
{
    const Rect reach = dab.RectAt({0, 0});
    const Rect& whole = *context.well_buff_rect;
    return &well[size_t(reach.top - whole.top) * size_t(well_stride()) + size_t(reach.left - whole.left)];
}

Rect moved(Rect rect, int dh, int dv)
{
    return {int16_t(rect.top + dv), int16_t(rect.left + dh), int16_t(rect.bottom + dv), int16_t(rect.right + dh)};
}

uint32_t flattened(uint32_t pixel)
{
    const OverWhite seen = split_pixel_over_white(pixel);
    return pack_pixel(seen.transparency, seen.red, seen.green, seen.blue);
}

// Reads what a brush takes up from the picture: as it looks with the layers below, or the pixels alone.
void read_canvas(const Rect& area, uint32_t* pixels, int stride)
{
    PictureRecord* layer = context.stroke_layer();
    const BrushStateRec& state = brush_state();
    if (!database_ref_is_valid(layer->pixels))
        return;
    if (state.pick_up_on_layer) {
        uint32_t* const own = buffers.layer_row.data();
        read_painted_block(area, pixels, stride, [&](int v, int h, int count, uint32_t* row) {
            host.get_image_row_extended(context.stroke_document(), layer, int16_t(v + layer->origin_v),
                                        int16_t(h + layer->origin_h), int16_t(count), row);
            layer->pixels->pb_get(v, h, count, own);
            host.layer_float_combine_setup(layer, 0); // reading what lies below has chosen for other layers
            engine_irip->SetCombineCoordinates(h, v);
            engine_irip->GetFloatCombineProc()(row, own, int16_t(count));
        });
        return;
    }
    read_painted_block(area, pixels, stride, [&](int v, int h, int count, uint32_t* row) {
        layer->pixels->pb_get(v, h, count, row);
        if (!state.transparency_mode && !meets_clear_pixels())
            return;
        const bool has_own_color = meets_clear_pixels() && !clones() && variant().resat != 0;
        std::transform(row, row + count, row, [&, own = *context.main_color](uint32_t pixel) {
            if (has_own_color)
                return taken_up(own, pixel);
            return state.transparency_mode || pixel >> 24 == 255 ? flattened(pixel) : pixel;
        });
    });
}

// What the selection keeps the brush off gives no paint: there it meets its own.
void leave_out_unselected(const Rect& area, uint32_t* pixels, int stride)
{
    const SelectionKind kind = brush_state().selection_kind;
    if (kind == SelectionKind::None || clones() || variant().resat == 0)
        return;
    const Point origin = painted_origin();
    const auto selected = read_selection(*context.stroke_document(), {area.left, area.top, area.right, area.bottom},
                                         origin.h, origin.v, kind);
    const int width = area.right - area.left;
    for (int row = 0; selected && row < area.bottom - area.top; ++row)
        for (int column = 0; column < width; ++column)
            if (selected[size_t(row) * size_t(width) + size_t(column)] == 0)
                pixels[row * stride + column] = *context.main_color;
}

// As it looks, whatever is painted.
void read_document(PictureRecord* document, const Rect& area, uint32_t* pixels, int stride)
{
    host.reset_impasto_row_cache();
    read_block(area, document->Whole(), pixels, stride, [=](int v, int h, int count, uint32_t* row) {
        host.composite_row(document, int16_t(h), int16_t(v), int16_t(count), row);
    });
}

void blend_block(uint32_t* cells, int stride, const Rect& size, uint16_t share, const auto& color_at)
{
    for (int row = 0; row < size.bottom - size.top; ++row, cells += stride)
        for (int column = 0; column < size.right - size.left; ++column)
            cells[column] = blend_pixels(cells[column], color_at(row, column), share);
}

uint16_t share_of(double fraction)
{
    return uint16_t(std::clamp(fraction, 0.0, 1.0) * 0xFFFF + 0.5);
}

// New paint for the cells under a dab: the clone source's pixels in cloning methods, else the brush colour.
void reload_cells(uint32_t* cells, const Rect& dab)
{
    const double resat = variant().resat;
    const uint16_t share = share_of(resat * resat);
    if (share == 0)
        return;
    if (!clones()) {
        const uint32_t color = brush_state().current_color;
        blend_block(cells, well_stride(), dab, share, [=](int, int) { return color; });
        return;
    }
    const PictureRecord* source = context.clone_source();
    const Point origin = painted_origin();
    const bool mapped = store_chain.clone_row_fill != nullptr;
    const Rect area = moved(dab, (mapped ? 0 : *context.clone_offset_h) + origin.h,
                            (mapped ? 0 : *context.clone_offset_v) + origin.v);
    const int width = dab.right - dab.left;
    std::vector<uint32_t>& fresh = buffers.pixels;
    if (fresh.size() < size_t(width) * size_t(dab.bottom - dab.top))
        return;
    const auto read = [](int v, int h, int count, uint32_t* row) {
        clone_get_composited(int16_t(v), int16_t(h), int16_t(count), row);
    };
    host.reset_impasto_row_cache();
    if (source->wrap_on)
        for (int row = 0; row < area.bottom - area.top; ++row)
            read(area.top + row, area.left, width, &fresh[size_t(row) * size_t(width)]);
    else
        read_block(area, source->Whole(), fresh.data(), width, read);
    blend_block(cells, well_stride(), dab, share,
                [&](int row, int column) { return fresh[size_t(row) * size_t(width) + size_t(column)]; });
}

uint32_t pixel_as_seen(PictureRecord* layer, Point where, uint32_t own)
{
    uint32_t pixel = host.get_database_pixel(layer, kPixelDatabase, where.h, where.v);
    if (pixel >> 24 == 0)
        return pixel;
    if (meets_clear_pixels() && !smears_layer())
        return taken_up(own, pixel);
    if (brush_state().pick_up_on_layer) {
        uint32_t below = host.get_composited_pixel_below(
            context.stroke_document(), layer, int16_t(where.h + layer->origin_h), int16_t(where.v + layer->origin_v));
        host.composite_layer_pixel(layer, &below, &pixel);
        return below;
    }
    return brush_state().transparency_mode && !smears_layer() ? flattened(pixel) & 0xFFFFFF : pixel;
}

// The colour that lies where a stroke begins; the brush's own where there is no paint to take up.
uint32_t canvas_color(Point where, uint32_t own)
{
    PictureRecord* layer = context.stroke_layer();
    where = CanvasReach(*layer, context.stroke_document(), painted_origin()).Nearest(where);
    if (const std::optional<uint32_t> grey = edited_channel_color(where))
        return *grey;
    if (variant().wet)
        return host.get_database_pixel(layer, kSecondDatabase, where.h, where.v);
    if (is_digital_wet_method(variant().pen_type) && database_ref_is_valid(layer->digital_wet_plane)) {
        const uint32_t wet = host.get_database_pixel(layer, kWetDatabase, where.h, where.v);
        return wet ? wet : 0xFFFFFFFF;
    }
    return variant().resat == 0 || is_in_reach(where.h, where.v) ? pixel_as_seen(layer, where, own) : own;
}

} // namespace

void multi_color_loading_setup(Point point, PictureRecord* document)
{
    loading = {point, document, true};
}

void forget_loading_point(const PictureRecord* ended)
{
    if (loading.document == ended)
        loading = {};
}

void pixel_well_init(Point point)
{
    if (!ready_buffers() || buffers.well_color.empty())
        return;
    const bool loads = use_multi_color_loading() && loading.armed;
    const bool from_elsewhere = loads && loading.document && loading.document != context.stroke_document();
    if (loads)
        point = from_elsewhere ? loading.where : in_stroke_layer(loading.where);
    const Rect area = moved(*context.well_buff_rect, point.h, point.v);
    if (from_elsewhere)
        read_document(loading.document, area, buffers.well_color.data(), well_stride());
    else
        read_canvas(area, buffers.well_color.data(), well_stride());
    if (!loads)
        leave_out_unselected(area, buffers.well_color.data(), well_stride());
    buffers.well_pickup = buffers.well_color;
}

uint32_t well_init(const BrushSavePnt* point, uint32_t color, bool sample_clone)
{
    const Point where = {int16_t(point->y >> 16), int16_t(point->x >> 16)};
    update_clone_offsets(where, false);
    if (sample_clone)
        return context.clone_source() ? clone_pixel_at(where) : 1;
    if (variant().resat == 1)
        return color;
    prepare_wet_layer();
    const uint32_t below = canvas_color(where, color);
    return variant().resat == 0 ? below : blend_pixels_f(below, color, variant().resat);
}

namespace bristlon
{

std::optional<uint32_t> edited_channel_color(Point where)
{
    const PictureRecord& layer = *context.stroke_layer();
    const channel_item* node = *context.paint_target_node;
    if (!node || node->kind < ChannelKind::DocumentChannel || !node->channel ||
        !database_ref_is_valid(node->channel->database))
        return std::nullopt;
    const int v = std::clamp<int>(where.v, 0, layer.height - 1), h = std::clamp<int>(where.h, 0, layer.width - 1);
    return (node->channel->database->GetMaskPixel(v, h) >> 24) * 0x010101;
}

void well_before_dab(Point where, const DabMask& dab)
{
    color_source = {};
    const Rect area = dab.RectAt(where);
    if (buffers.well_color.empty() || !meets_target(area))
        return;
    if (clones() && !context.clone_source())
        return;
    if (!lies_within(dab.RectAt({0, 0}), *context.well_buff_rect))
        return host.show_alert_message(alert_dab_too_large);
    if (use_pixel_well_depth() && depth_well_is_outgrown(dab))
        loading.armed = false; // such a dab needs paint that was not loaded
    color_source = {well_cell(buffers.well_color, dab), well_stride(), area};
    if (variant().bleed > 0) {
        read_canvas(area, well_cell(buffers.well_pickup, dab), well_stride());
        leave_out_unselected(area, well_cell(buffers.well_pickup, dab), well_stride());
    }
    reload_cells(color_source.pixels, area);
}

void well_after_dab()
{
    if (variant().bleed == 0)
        return;
    const uint16_t share = share_of(variant().bleed);
    for (size_t i = 0; i < buffers.well_color.size(); ++i)
        buffers.well_color[i] = blend_pixels(buffers.well_color[i], buffers.well_pickup[i], share);
}

} // namespace bristlon
