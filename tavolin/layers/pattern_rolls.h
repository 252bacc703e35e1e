#pragma once

struct canvas;
struct cruiser;
struct layer;
struct transform_quad;

// A pattern stands for an endless cloth: what is moved over an edge of its tile comes in on the other side.

// Whether a layer has paint beyond the tile, which all repeats what lies in it: strokes near an edge leave it there.
bool repeats_beyond_tile(const canvas& document, const layer& painted);

// Of a new layer, which shows a quad, is in no list yet and has no mask: paint beyond the tile comes in over its edges,
// below what lies there. False: no memory.
bool bring_into_tile(canvas& document, layer& painted, const transform_quad& quad);

// Whether a move takes paint of a layer, or of what it holds, over an edge. Not if there is paint beyond the tile that
// the pattern doesn't show, such as that of a pasted picture which is larger: it would be cut off for good.
bool rolls_over_edges(const canvas& document, cruiser& moved, int dh, int dv);

// Within the newest step: all paint, with its masks. Shapes, texts and placed pictures stay whole, and go where their
// middle is in the tile. Without memory it throws std::bad_alloc, and the step has to be taken back.
void roll_in_pattern(canvas& document, cruiser& moved, int dh, int dv);
