#include "bristlon/store/store_entries.h"

#include "bristlon/dabs/dab_table.h"
#include "bristlon/engine/clone_color.h"
#include "bristlon/engine/paper.h"
#include "bristlon/engine/state.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/store/clone_dab.h"
#include "bristlon/store/clone_view.h"
#include "bristlon/store/depth_level.h"
#include "bristlon/store/filtered_grain.h"
#include "bristlon/store/row_procedures.h"
#include "bristlon/store/source_area.h"
#include "bristlon/store/stroke_wash.h"
#include "bristlon/store/tile_rows.h"
#include "bristlon/store/touch.h"
#include "riplib/tile.h"

using namespace bristlon;

namespace
{

bool misses_picture(const Rect& rect, const PictureRecord& target)
{
    return rect.top >= target.height || rect.bottom < 0 || rect.left >= target.width || rect.right < 0;
}

// The offset of a dab's corner from a tile's.
Point corner_on_tile(const contextinfo& request, const tileinfo& info)
{
    return {int16_t(request.rect->top - info.v), int16_t(request.rect->left - info.h)};
}

void store_on_tile(const contextinfo& request, const tileinfo& info, TileStoreProc store)
{
    const auto& mask = *static_cast<const DabMask*>(request.user);
    store(mask, corner_on_tile(request, info), info, request.target, request.state);
}

// Readies the tile of one slot. What is not there needs nothing.
bool touch_slot(const tileinfo& info, int slot, const StrokeUndo& undo, TwinOf twin)
{
    return !info.database[slot] || touch_tile(info.database[slot], info.column, info.row, undo, twin);
}

void tile_callback_plain(const contextinfo* request, const tileinfo* info)
{
    if (info->tile[0] && touch_slot(*info, 0, stroke_undo(), &UndoTwins::pixels))
        store_on_tile(*request, *info, store_chain.tile);
}

void tile_callback_depth(const contextinfo* request, const tileinfo* info)
{
    if (info->tile[0] && info->tile[2] && touch_slot(*info, 2, stroke_undo(), &UndoTwins::depth))
        store_on_tile(*request, *info, store_chain.level_tile);
}

void tile_callback_wet(const contextinfo* request, const tileinfo* info)
{
    const bool from_second_densities = info->database[1] != database_ref_get(request->target->wet_plane);
    const StrokeUndo undo = stroke_undo();
    if (info->tile[1] && info->tile[2] && touch_slot(*info, 0, undo, &UndoTwins::pixels) &&
        touch_slot(*info, 2, undo, &UndoTwins::wet) &&
        touch_slot(*info, 1, undo, from_second_densities ? &UndoTwins::depth : &UndoTwins::second))
        store_on_tile(*request, *info, store_chain.tile);
}

// Runs a tile procedure with a row procedure in place of the chosen one.
void store_rows_with(RowStoreProc row, TileStoreProc tile, const DabMask& mask, Point offset, const tileinfo& info,
                     PictureRecord* target, BrushStateRec* state)
{
    const RowStoreProc chosen = std::exchange(store_chain.row, row);
    tile(mask, offset, info, target, state);
    store_chain.row = chosen;
}

void mix_wash(const DabMask& mask, Point offset, const tileinfo& info, PictureRecord* target, BrushStateRec* state)
{
    store_rows_with(row_mixing_wash, tile_rows_mixing_wash, mask, offset, info, target, state);
}

// Marker paint dries into the pixels at the end of the stroke, so it is those that undo must keep.
void tile_callback_digital_wet(const contextinfo* request, const tileinfo* info)
{
    if (!info->tile[0] || !info->tile[3])
        return;
    const StrokeUndo undo = stroke_undo();
    const bool ready = is_marker_method(variant().pen_type) ? touch_slot(*info, 3, {}, &UndoTwins::marker_wet) &&
                                                                  touch_slot(*info, 0, undo, &UndoTwins::pixels)
                                                            : touch_slot(*info, 3, undo, &UndoTwins::wet);
    if (!ready)
        return;
    if (!stroke_wash.Mixes())
        return store_on_tile(*request, *info, store_chain.tile);
    const StrokeWash::Tiles wash = stroke_wash.At(*request->target, info->column, info->row, info->tile[3]->GetData());
    tileinfo both = *info;
    both.tile[1] = wash.found.get();
    both.tile[2] = wash.own.get();
    store_on_tile(*request, both, mix_wash);
}

void erase_tile(const contextinfo* request, const tileinfo* info)
{
    if (!info->tile[0])
        return;
    const bool watercolor = info->op == TileOp::WetPaint;
    const StrokeUndo undo = stroke_undo();
    if (touch_slot(*info, 0, undo, &UndoTwins::pixels) &&
        touch_slot(*info, 1, undo, watercolor ? &UndoTwins::depth : &UndoTwins::second) &&
        touch_slot(*info, 2, undo, watercolor ? &UndoTwins::wet : &UndoTwins::depth) &&
        touch_slot(*info, 3, undo, &UndoTwins::wet))
        store_on_tile(*request, *info, store_chain.tile);
}

void walk(const DabMask* mask, const Rect& rect, PictureRecord* target, BrushStateRec* state, TileOp op,
          TileCallback callback)
{
    const contextinfo request = {target, op, &rect, state, mask};
    for_all_tiles_touching_rect(&request, callback);
}

// What every entry does before it changes pixels. False when the dab misses the picture.
bool begin_dab(const DabMask* mask, Point where, const PictureRecord& target, const BrushStateRec& state)
{
    update_clone_offsets(where, false);
    update_paper_offset();
    if (misses_picture(mask->RectAt(where), target))
        return false;
    if (state.clone_sample)
        host.track_clone_source(where);
    host.mark_target_modified();
    return true;
}

void store_dab(const DabMask* mask, Point where, PictureRecord* target, BrushStateRec* state, TileOp op,
               TileCallback callback)
{
    if (begin_dab(mask, where, *target, *state))
        walk(mask, mask->RectAt(where), target, state, op, callback);
}

void choose_diffusion(BrushStateRec& state)
{
    constexpr uint8_t does_not_diffuse = 2;
    state.diffuse_flag = variant().post_diffuse < 1 ? does_not_diffuse : 0;
}

bool is_watercolor_layer(const PictureRecord& target)
{
    return target.type == CruiserType::WaterColor;
}

void store_cloned(const DabMask* mask, Point where, PictureRecord* target, BrushStateRec* state, TileOp op,
                  TileCallback callback)
{
    update_clone_offsets(where, true);
    update_paper_offset();
    if (misses_picture(mask->RectAt(where), *target) || !gather_clone_source(*mask, where, *state))
        return;
    const CloneView view(mask->RectAt(where));
    walk(mask, mask->RectAt(where), target, state, op, callback);
}

// Moves the depth back to its middle as strongly as the colour goes.
void flatten_depth(const DabMask& mask, Point offset, tileinfo info, PictureRecord* target, BrushStateRec* state)
{
    state->depth_amount = state->opacity.value;
    state->depth_amount_8 = int16_t(state->depth_amount >> 8);
    state->smoothing = 0;
    info.op = TileOp::Depth;
    store_chain.level_row = level_pen_limit;
    tile_rows_plain(mask, offset, info, target, state);
    store_chain.level_row = nullptr;
}

} // namespace

void wet_store(const DabMask* mask, Point where, const Fixed*, PictureRecord* target, BrushStateRec* state)
{
    if (!is_watercolor_layer(*target))
        return;
    choose_diffusion(*state);
    store_dab(mask, where, target, state, TileOp::WetPaint, tile_callback_wet);
}

void digital_wet_store(const DabMask* mask, Point where, const Fixed*, PictureRecord* target, BrushStateRec* state)
{
    choose_diffusion(*state);
    store_dab(mask, where, target, state, TileOp::Pixels, tile_callback_digital_wet);
}

namespace bristlon
{

void store_dab_image(const DabMask* mask, Point where, const Fixed*, PictureRecord* target, BrushStateRec* state)
{
    store_dab(mask, where, target, state, TileOp::Pixels, tile_callback_plain);
}

void store_dab_channel(const DabMask* mask, Point where, const Fixed*, PictureRecord* target, BrushStateRec* state)
{
    store_dab(mask, where, target, state, TileOp::Mask, tile_callback_plain);
}

void store_dab_eraser(const DabMask* mask, Point where, const Fixed*, PictureRecord* target, BrushStateRec* state)
{
    const bool watercolor = is_watercolor_layer(*target);
    choose_diffusion(*state);
    store_dab(mask, where, target, state, watercolor ? TileOp::WetPaint : TileOp::AllLayers, erase_tile);
}

void store_dab_clone(const DabMask* mask, Point where, const Fixed*, PictureRecord* target, BrushStateRec* state)
{
    store_cloned(mask, where, target, state, TileOp::Pixels, tile_callback_plain);
}

void store_dab_filtered_grain(const DabMask* mask, Point where, const Fixed*, PictureRecord* target,
                              BrushStateRec* state)
{
    if (!begin_dab(mask, where, *target, *state) || !filter_paper(mask->RectAt(where)))
        return;
    walk(mask, mask->RectAt(where), target, state, TileOp::Pixels, tile_callback_plain);
    filtered_paper = {};
}

void store_level_image(const DabMask* mask, Point where, const Fixed*, PictureRecord* target, BrushStateRec* state)
{
    update_clone_offsets(where, false);
    update_paper_offset();
    if (misses_picture(mask->RectAt(where), *target) || !store_chain.level_row)
        return;
    host.mark_target_modified();
    measure_mean_level(*target, where, *state);
    walk(mask, mask->RectAt(where), target, state, TileOp::Depth, tile_callback_depth);
}

void store_level_with_well(const DabMask* mask, Point where, const Fixed*, PictureRecord* target, BrushStateRec* state)
{
    if (!store_chain.level_row)
        return;
    const SourceArea depths = depth_source;
    measure_mean_level(*target, where, *state);
    update_clone_offsets(where, true);
    update_paper_offset();
    if (!misses_picture(mask->RectAt(where), *target) && gather_clone_source(*mask, where, *state)) {
        const CloneView view(mask->RectAt(where));
        depth_source = color_source; // colours decide on the depth here
        walk(mask, mask->RectAt(where), target, state, TileOp::Depth, tile_callback_depth);
    }
    depth_source = depths;
}

void tile_rows_eraser(const DabMask& mask, Point offset, const tileinfo& info, PictureRecord* target,
                      BrushStateRec* state)
{
    if (is_watercolor_layer(*target))
        return store_rows_with(row_wet_remove_density, tile_rows_wet, mask, offset, info, target, state);

    if (target == context.stroke_document() || *context.preserve_transparency) {
        store_rows_with(row_erase_to_paper, tile_rows_plain, mask, offset, info, target, state);
    } else {
        state->dest_stride = 4;
        state->dest_offset = 3;
        store_rows_with(channel_erase, tile_rows_channel, mask, offset, info, target, state);
    }
    if (info.tile[2])
        flatten_depth(mask, offset, info, target, state);
    if (info.tile[3] && target->digital_wet && !is_marker_method(variant().pen_type)) {
        tileinfo wet = info;
        wet.op = TileOp::Pixels;
        store_rows_with(row_digital_wet_remove_density, tile_rows_digital_wet, mask, offset, wet, target, state);
    }
}

} // namespace bristlon
