#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>

struct canvas;
struct cruiser;
struct layer;
struct picture;

// The look of a document, row by row: its own pixels and every visible layer over them, with masks, methods, opacity
// and relief. Rows and columns are those of the document. One caller at a time, on the main thread.

struct RowOptions {
    bool vector_output = false;     // leaves out shapes and texts that are printed as vectors
    bool keep_transparency = false; // clear pixels stay clear
    bool opaque_base = false;       // the document's own pixels count as covering
};

void composite_row(canvas* document, int v, int h, int count, uint32_t* out, const RowOptions& options = {});
void composite_column(canvas* document, int v, int h, int count, uint32_t* out, const RowOptions& options = {});

// The run may stick out of the document; there it shows the background of effect previews.
void composite_row_clamped(canvas* document, int v, int h, int count, uint32_t* out);

// Only what lies below a layer, without regard to masks; null: everything.
void composite_row_below(canvas* document, const picture* stop_layer, int v, int h, int count, uint32_t* out);
void composite_column_below(canvas* document, const picture* stop_layer, int v, int h, int count, uint32_t* out);

// Lays one item of the stack and what it holds onto a row, as it shows; hidden ones are left out. `own_mask` also
// counts the item's own mask, `keep_transparency` stands for a row that may be clear, `into_dye` for one that will
// itself be laid down as dye, and without `members` the item is laid down alone.
struct ItemOptions {
    bool own_mask = true;
    bool keep_transparency = false;
    bool into_dye = false;
    bool members = true;
};
void composite_item_row(canvas* document, const cruiser& item, int v, int h, int count, uint32_t* row,
                        const ItemOptions& options);

// Rows of `row_pixels` words.
void composite_rect(canvas* document, uint32_t* out, int rows, int row_pixels, const Rect& area);

// The same while an effect is set up: its result stands in for the pixels of `target`, the document or a layer.
struct PreviewSubstitute {
    const picture* target = nullptr;
    const uint32_t* pixels = nullptr;  // as many rows and pixels as the output
    bool shown = true;                 // a layer's own pixels are shown otherwise
    const uint32_t* canvas = nullptr;  // beside a layer's: for the document's own
    const uint32_t* heights = nullptr; // of the target's relief
};
void composite_preview_rect(canvas* document, uint32_t* out, int rows, int row_pixels, const Rect& area,
                            const PreviewSubstitute& substitute);

// One layer alone, lit by the document's relief. Positions are those of the layer's databases.
void composite_layer_row_shaded(canvas* document, const picture* object, int v, int h, int count, uint32_t* out);

// A picture's own row with the paint that is still wet on it, likewise.
void read_layer_row(const picture* source, int v, int h, int count, uint32_t* out);

// How much of a document a layer covers, from 0 to 1. Some places of it are enough to look at. Each counts only if the
// pixels are covered, too, that lie `around` pixels above, below, left and right of it.
double covered_share(const canvas& document, const layer& object, int around = 0);

void set_transparency_bytes(uint32_t* pixels, uint8_t value, int count);

// --- Relief

// Called before every pass over a picture: rows that follow each other share their depth.
void reset_impasto_row_cache();

// Depth as the renderer composes it; null: the whole stack.
void composite_depth_row(canvas* document, const picture* stop_layer, int v, int h, int count, uint32_t* out);
void composite_depth_column(canvas* document, const picture* stop_layer, int v, int h, int count, uint32_t* out);
void layer_depth_row(const picture* object, int v, int h, int count, uint32_t* out);
