#pragma once

#include "tavolin/effects/mosaic/mosaic.h"

struct canvas;

// Tiles as pixels. What is drawn shows at once; the selection in the pixels' top bytes stays.

// The document's, or what stands between the tiles of one that was opened.
uint32_t grout_colour_of(canvas& document);

void render_tile(canvas& document, const MosaicTile& tile);

// Grout, and all tiles that reach into the rectangle.
void mosaic_render_rect(canvas& document, const Rect& area);
void render_whole_mosaic(canvas& document); // with a progress dialog

void paint_grout(canvas& document); // everywhere; the tiles are hidden then

// A new channel that holds what all tiles cover. False: after a message, if it failed.
bool render_tiles_into_mask(canvas& document, int16_t opcode);
