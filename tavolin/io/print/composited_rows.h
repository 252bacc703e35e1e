#pragma once

#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/pixels/resampling.h"

struct canvas;

// How a document looks, from the top down, scaled to a size. `white_where_clear`: clear pixels become white, whatever
// colour they hide. False: `write` has stopped it, or there was no memory.
struct CompositedLook {
    bool white_where_clear = false;
    RowOptions rows = {};
};
bool resample_document(canvas& document, int height, int width, const CompositedLook& look, const RowWriter& write);
