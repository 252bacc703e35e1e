#pragma once

#include "bristlon/host/brush_state.h"

class IPictureDatabase;
class ITile;
struct PictureRecord;
struct UndoTwins;

// Walks the tiles under a rectangle, in all databases of a picture that a change concerns.

enum class TileOp : int16_t {
    Pixels = 0,   // with the digital wet methods also their wet database, in slot 3
    WetPaint = 1, // slot 1 the water (when removing density: further densities), slot 2 the densities
    Mask = 2,     // the channel or mask that is edited, else the top byte of the pixels
    Wet = 3,      // the wet database alone, in slot 0
    Depth = 4,    // slot 2 the depth
    AllLayers = 6 // pixels, second, depth and wet database, as far as there are any
};

struct contextinfo {
    PictureRecord* target = nullptr;
    TileOp op = TileOp::Pixels;
    const Rect* rect = nullptr;     // in the target's pixels
    BrushStateRec* state = nullptr; // gets the stride and place of the painted value; may be null
    const void* user = nullptr;
};

struct tileinfo {
    IPictureDatabase* database[4] = {}; // null where none takes part
    ITile* tile[4] = {};                // null also when a tile could not be had
    TileOp op = TileOp::Pixels;
    int16_t h = 0, v = 0;     // the tile's place in the picture
    int16_t tile_width = 240; // 960 in a database of one byte a pixel
    int16_t tile_height = 240;
    int16_t column = 0, row = 0;
};

using TileCallback = void (*)(const contextinfo* request, const tileinfo* info);

// Loads, locks, hands over and unlocks tile by tile.
void for_all_tiles_touching_rect(const contextinfo* request, TileCallback callback);

// The same in three steps with one request, so that several threads can work on the tiles between the first
// and the last: they are in memory, locked and prepared for undo.
void preload_tiles_touching_rect(const contextinfo* request, const UndoTwins& undo);
void for_all_preloaded_tiles_touching_rect(const contextinfo* request, TileCallback callback);
void unlock_tiles_touching_rect(const contextinfo* request);
