#include "bristlon/store/tiles.h"

#include "bristlon/host/channel.h"
#include "bristlon/host/picture.h"
#include "bristlon/store/touch.h"
#include "bristlon/wet/digital_wet.h"
#include "riplib/picture_database.h"

#include <algorithm>

using namespace bristlon;

namespace
{

constexpr int slot_count = 4;

// The databases that a request concerns.
struct Slots {
    IPictureDatabase* database[slot_count] = {}; // the first is null when there is nothing to visit
    TwinOf twin[slot_count] = {&UndoTwins::pixels, &UndoTwins::pixels, &UndoTwins::pixels, &UndoTwins::pixels};
    int tile_width = tile_size;
    int16_t dest_stride = 0; // 0: not for this operation to say
    int16_t dest_offset = 0;

    void Put(int slot, const picture_database& handle, TwinOf its_twin)
    {
        database[slot] = database_ref_is_valid(handle) ? database_ref_get(handle) : nullptr;
        twin[slot] = its_twin;
    }
    void PaintPixels() { dest_stride = 4; }
    void VisitNothing() { database[0] = nullptr; }
};

bool paints_into_channel()
{
    const channel_item* node = *context.paint_target_node;
    return node && node->kind >= ChannelKind::DocumentChannel;
}

bool paints_picture()
{
    const channel_item* node = *context.paint_target_node;
    return !node || node->kind == ChannelKind::Composite;
}

void choose_pixels(const PictureRecord& target, Slots& slots)
{
    const PaintMethod method = variant().pen_type;
    const bool wet = is_digital_wet_method(method);
    if (!wet && !paints_picture())
        return;
    slots.Put(0, target.pixels, &UndoTwins::pixels);
    slots.PaintPixels();
    if (!wet || !target.digital_wet)
        return;
    if (is_marker_method(method))
        slots.Put(3, target.digital_wet_plane2, &UndoTwins::marker_wet);
    else
        slots.Put(3, target.digital_wet_plane, &UndoTwins::wet);
}

void choose_wet_paint(const PictureRecord& target, Slots& slots)
{
    if (!paints_picture())
        return;
    slots.Put(0, target.pixels, &UndoTwins::pixels);
    slots.PaintPixels();
    if (variant().pen_type == PaintMethod::WetRemoveDensity || variant().dab_type == DabType::Eraser)
        slots.Put(1, target.depth_plane, &UndoTwins::depth);
    else
        slots.Put(1, target.wet_plane, &UndoTwins::second);
    if (is_liquid_ink_dab_type(variant().dab_type))
        slots.Put(2, target.wet_plane, &UndoTwins::second);
    else
        slots.Put(2, target.digital_wet_plane, &UndoTwins::wet);
    if (!slots.database[1] || !slots.database[2])
        slots.VisitNothing();
}

void choose_mask(Slots& slots)
{
    if (paints_into_channel()) {
        const mask_channel* channel = (*context.paint_target_node)->channel;
        if (!channel)
            return;
        slots.Put(0, channel->database, &UndoTwins::pixels);
        slots.tile_width = tile_mask_width;
        slots.dest_stride = 1;
        return;
    }
    if (const PictureRecord* layer = context.stroke_layer())
        slots.Put(0, layer->pixels, &UndoTwins::pixels);
    slots.dest_stride = 4;
    slots.dest_offset = 3;
}

void choose_depth(const PictureRecord& target, Slots& slots)
{
    if (!paints_picture())
        return;
    slots.Put(0, target.pixels, &UndoTwins::pixels);
    slots.Put(2, target.depth_plane, &UndoTwins::depth);
    slots.PaintPixels();
    if (!slots.database[2])
        slots.VisitNothing();
}

Slots choose_databases(const contextinfo& request)
{
    Slots slots;
    if (!request.target)
        return slots;
    const PictureRecord& target = *request.target;
    switch (request.op) {
    case TileOp::Pixels:
        choose_pixels(target, slots);
        break;
    case TileOp::WetPaint:
        choose_wet_paint(target, slots);
        break;
    case TileOp::Mask:
        choose_mask(slots);
        break;
    case TileOp::Wet:
        if (database_ref_is_valid(target.pixels))
            slots.Put(0, target.digital_wet_plane, &UndoTwins::wet);
        break;
    case TileOp::Depth:
        choose_depth(target, slots);
        break;
    case TileOp::AllLayers:
        slots.Put(0, target.pixels, &UndoTwins::pixels);
        slots.Put(1, target.wet_plane, &UndoTwins::second);
        slots.Put(2, target.depth_plane, &UndoTwins::depth);
        slots.Put(3, target.digital_wet_plane, &UndoTwins::wet);
        break;
    }
    return slots;
}

// Threads that share the state of a preloaded request find it set.
void place_painted_value(const contextinfo& request, const Slots& slots)
{
    BrushStateRec* state = request.state;
    if (!state || !slots.dest_stride)
        return;
    if (state->dest_stride != slots.dest_stride || state->dest_offset != slots.dest_offset) {
        state->dest_stride = slots.dest_stride;
        state->dest_offset = slots.dest_offset;
    }
}

// What the methods need to know before they meet the tiles.
void announce(const contextinfo& request, const Slots& slots)
{
    place_painted_value(request, slots);
    DigitalWet* const wet = request.target->digital_wet;
    if (request.op != TileOp::Pixels || !wet || !is_digital_wet_method(variant().pen_type))
        return;
    wet->effects_pending = !is_marker_method(variant().pen_type);
    if (wet->effects_pending)
        wet->all_dry = false;
}

template <class Visit>
void walk_tiles(const contextinfo& request, const Slots& slots, Visit visit)
{
    const IPictureDatabase* grid = slots.database[0];
    if (!grid)
        return;
    const int first_column = request.rect->left / slots.tile_width;
    const int first_row = request.rect->top / tile_size;
    const int last_column = (request.rect->right - 1) / slots.tile_width;
    const int last_row = (request.rect->bottom - 1) / tile_size;

    tileinfo info;
    std::copy_n(slots.database, slot_count, info.database);
    info.op = request.op;
    info.tile_width = int16_t(slots.tile_width);
    info.tile_height = tile_size;
    for (int row = std::max(first_row, 0); row <= std::min(last_row, grid->GetYTiles() - 1); ++row)
        for (int column = std::max(first_column, 0); column <= std::min(last_column, grid->GetXTiles() - 1); ++column) {
            info.column = int16_t(column);
            info.row = int16_t(row);
            info.h = int16_t(column * slots.tile_width);
            info.v = int16_t(row * tile_size);
            visit(info);
        }
}

// The tile that a preload keeps in memory, or null.
ITile* preloaded_tile(const IPictureDatabase* database, const tileinfo& info)
{
    if (!database || info.column >= database->GetXTiles() || info.row >= database->GetYTiles())
        return nullptr;
    ITile* tile = database->GetTileControl(info.row * database->GetXTiles() + info.column)->GetTile();
    return tile && tile->IsLocked() ? tile : nullptr;
}

} // namespace

StrokeUndo bristlon::stroke_undo()
{
    PictureRecord* document = context.stroke_document();
    StrokeUndo undo;
    undo.on = *context.stroke_undo_on && document && !document->undo_suspended;
    if (undo.on)
        undo.twins = host.current_undo_entry(document);
    return undo;
}

bool bristlon::touch_tile(IPictureDatabase* database, int column, int row, const StrokeUndo& undo, TwinOf twin)
{
    IPictureDatabase* saved = undo.twins.*twin;
    const bool keep = undo.on && (saved || twin == &UndoTwins::pixels);
    if (host.touch_tile_for_undo(database, int16_t(column), int16_t(row), keep, saved))
        return false;
    return bool(LockedTile(*database, column, row, true)); // the walk holds the tile; this marks it as changed
}

void for_all_tiles_touching_rect(const contextinfo* request, TileCallback callback)
{
    const Slots slots = choose_databases(*request);
    if (!slots.database[0])
        return;
    announce(*request, slots);
    walk_tiles(*request, slots, [&](tileinfo& info) {
        LockedTile tiles[slot_count];
        for (int slot = 0; slot < slot_count; ++slot) {
            if (info.database[slot])
                tiles[slot] = LockedTile(*info.database[slot], info.column, info.row, false);
            info.tile[slot] = tiles[slot].get();
        }
        callback(request, &info);
    });
}

void preload_tiles_touching_rect(const contextinfo* request, const UndoTwins& undo)
{
    const Slots slots = choose_databases(*request);
    const StrokeUndo step = {stroke_undo().on, undo};
    if (slots.database[0])
        announce(*request, slots);
    walk_tiles(*request, slots, [&](const tileinfo& info) {
        for (int slot = 0; slot < slot_count; ++slot) {
            if (!info.database[slot])
                continue;
            ITile* tile = info.database[slot]->lock_tile(info.column, info.row, false);
            if (tile && !touch_tile(info.database[slot], info.column, info.row, step, slots.twin[slot]))
                tile->Unlock(); // the walk passes it by
        }
    });
}

void for_all_preloaded_tiles_touching_rect(const contextinfo* request, TileCallback callback)
{
    const Slots slots = choose_databases(*request);
    place_painted_value(*request, slots);
    walk_tiles(*request, slots, [&](tileinfo& info) {
        for (int slot = 0; slot < slot_count; ++slot)
            info.tile[slot] = preloaded_tile(info.database[slot], info);
        callback(request, &info);
    });
}

void unlock_tiles_touching_rect(const contextinfo* request)
{
    walk_tiles(*request, choose_databases(*request), [&](const tileinfo& info) {
        for (IPictureDatabase* database : info.database)
            if (ITile* tile = preloaded_tile(database, info))
                tile->Unlock();
    });
}
