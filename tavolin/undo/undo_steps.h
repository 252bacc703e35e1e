#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>

class IPictureDatabase;
class picture_database;
struct base_undo_stack_entry;
struct canvas;
struct channel_item;
struct cruiser;
struct layer;
struct picture;
struct undo_stack_entry;
struct UndoTwins;

// Making undo steps. Inside of its `DocumentChange`, which finishes the step, an action prepares one before it changes
// anything, and fills in what its kind needs. `name_id` is the opcode of its script command.
//
// Every prepare function finishes the step before, and returns false when it made none: the document keeps none, and
// the action goes on. Without room for a step they throw std::bad_alloc: what could not be undone must not begin, and
// whoever runs the command tells the painter. Rectangles are those of the picture whose pixels change; tiles outside
// them are saved when they are first written.

// What kind of change a step holds; Undo itself needs only the last steps' kinds, to tell them apart.
enum class UndoKind : int16_t {
    Pixels = 1,
    Selection = 2,
    LayerAdded = 3,
    LayerDeleted = 4,
    LayerOrder = 5,
    SelectionFloated = 6,
    FloaterDropped = 7,
    LayerReplaced = 8,
    LayersDropped = 10,
    GroupMade = 13,
    LayerNameAndPlace = 16,
    LayerMasking = 17,
    LayerOpacity = 18,
    LayerFeather = 19,
    LayerMethods = 20,
    CanvasSize = 21,
    ImageResized = 22,
    Resolution = 23,
    MosaicTilesLaid = 24,
    MosaicTilesErased = 25,
    MosaicTilesColoured = 26,
    MosaicStarted = 27,
    MosaicGrout = 28,
    LayersChanged = 30,
    ShapeAttributes = 32,
    ChannelAdded = 33,
    ChannelDeleted = 34,
    ChannelAttributes = 35,
    LayerMaskAdded = 36,
    LayerMaskDeleted = 37,
    LayerMaskFromTransparency = 39,
    LayerMaskApplied = 40,
    CanvasRotated = 41,
    CanvasFlipped = 42,
};

// A change of the document's own pixels; with `mask_target`, of the channel or mask `mask`, or of the one that
// the document is editing.
bool prepare_undo(picture* document, bool mask_target, int16_t name_id, const channel_item* mask = nullptr);
bool prepare_undo_rect(picture* document, const Rect& rect, int16_t name_id);
bool prepare_undo_rect_ex(picture* document, const Rect& rect, bool mask_target, int16_t name_id);

// A change of a layer's pixels. Without a layer, of the current one; a null rectangle means all of it.
bool prepare_undo_layer(canvas* document, picture* target, bool mask_target, int16_t name_id,
                        const channel_item* mask = nullptr);
bool prepare_undo_layer_rect(canvas* document, const Rect* rect, int16_t name_id);
bool prepare_undo_layer_rect_ex(canvas* document, const Rect* rect, bool mask_target, int16_t name_id);
bool prepare_undo_given_layer_rect(canvas* document, cruiser* target, const Rect* rect, int16_t name_id);
bool prepare_undo_given_layer_rect_ex(canvas* document, cruiser* target, const Rect* rect, bool mask_target,
                                      int16_t name_id);

// Any other kind; the recorders of undo_recorders.h and undo_changes.h then say what changes. Kinds that also paint
// (1, 6, 7, 10, 27) keep the document's pixels, `with_wet` also its wet paint.
undo_stack_entry* prepare_undo_kind(picture* document, UndoKind kind, int16_t name_id, bool with_wet);

// Pixels and selection together, or the selection alone, which takes far less time and memory.
bool prepare_undo_with_selection(picture* document, const Rect* rect, int16_t name_id);
bool prepare_undo_selection(picture* document, int16_t name_id);

// The current layer, the document and its selection, as a group that the caller ends.
bool prepare_undo_document(canvas* document, int16_t name_id);

// Operations on layers.
undo_stack_entry* prepare_undo_layers(int16_t name_id, canvas* document);

// Saves the tiles below a rectangle of the newest step's picture at once.
void undo_entry_alias_rect(const Rect& rect);

// Goes on with the newest member of an open group, if it keeps these pixels for the same action: thousands of strokes
// that are undone together take no more room than what they cover.
bool continue_pixel_step(canvas& document, const picture& target, int16_t name_id);

// The newest step exchanges only tiles: its layer keeps size and place.
void undo_entry_keep_layer_size();

// Before a tile is written: loads it and saves what it held in `twin`, or in the newest step's pixels when that
// is null. True refuses the change: there is no step to save it in.
bool touch_tile_for_undo(IPictureDatabase* database, int16_t tile_x, int16_t tile_y, bool undo_on,
                         IPictureDatabase* twin);

// Where the newest step keeps what the tiles of a picture held; nowhere when it changes another one.
UndoTwins undo_twins_of(const picture& target);

// Where the next step that does something to a picture again does so. What changes after Undo without a step of its
// own, as water that flows on, is kept there, too, and Redo leads back to what was there before.
UndoTwins redo_twins_of(const picture& target);

// Keeps the tiles below a rectangle of a database, which are about to change, in its twin; null: nowhere.
void keep_tiles_for_undo(const picture_database& database, IPictureDatabase* twin, const Rect& area);

// Tiles that were refused, or not given back, since the last finished step.
int32_t tiles_without_undo_copy();
void count_tiles_without_undo_copy(int32_t tiles);

void finish_undo_step();

// The newest step of a document, also while a group is open; null when there is none.
undo_stack_entry* newest_undo_entry(canvas* document);
undo_stack_entry* newest_redo_entry(canvas* document);
bool newest_undo_step_is(canvas& document, UndoKind kind, int16_t name_id); // then it goes on

// The greatest number of steps kept, 1 to 32.
int16_t undo_max_level();
void set_undo_max_level(int16_t level);
void load_undo_max_level();
void save_undo_max_level();

// Gives up the oldest step; false when none is left. The picture databases call it when they need room,
// from any thread: the idle pass tells the commands.
bool free_memory_for_tiles();

// Enables the Undo and Redo commands.
void publish_undo_state();
