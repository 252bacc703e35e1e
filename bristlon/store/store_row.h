#pragma once

#include "bristlon/host/context.h"
#include "bristlon/store/tiles.h"

// A dab reaches the pixels through a chain of procedures that the method chooses: one stores the dab, one cuts it
// into runs along a tile, one holds the formula for a run. A second chain does the same for the depth.

// One run of pixels under one row of a dab. Rows that the method does not read are null.
struct StoreRowRec {
    SelectionKind selection = SelectionKind::None;
    int16_t count = 0;
    uint32_t* dest = nullptr;       // pixels or wet cells
    uint8_t* channel = nullptr;     // instead of pixels: the first byte, `dest_stride` apart
    const uint8_t* mask = nullptr;  // the dab's coverage; 0 is not touched
    const uint8_t* grain = nullptr; // of the paper
    uint32_t* source = nullptr;     // the well, the clone source or the depth well
    uint32_t* depth = nullptr;
    uint32_t* own = nullptr;         // cells with what this stroke alone has laid, and those that it found,
    const uint32_t* found = nullptr; // of washes that mix
    uint32_t* companion = nullptr;   // what the wet methods keep beside their cells
    const uint32_t* under = nullptr; // its top bytes are the selection
    int x = 0, y = 0;                // of the first pixel in the document, wherever the painted layer begins
    uint32_t lots = 0;               // seed, for methods that draw lots for each dab
};

using RowStoreProc = void (*)(const StoreRowRec& run, const BrushStateRec& state);

// Reads the clone source for a run. `mask` is the run's own, and gets 0 where there is no source.
using CloneRowProc = void (*)(const StoreRowRec& run, uint8_t* mask);

using TileStoreProc = void (*)(const DabMask& mask, Point offset, const tileinfo& info, PictureRecord* target,
                               BrushStateRec* state); // `offset`: of the dab's corner from the tile's

namespace bristlon
{

// The current choice. `context.store_dab_proc` stands before it: the application calls it, too.
struct StoreChain {
    TileStoreProc tile;
    RowStoreProc row;
    CloneRowProc clone_row_fill = nullptr; // gets the source pixels of a run first

    StoreDabProc level = nullptr; // of the depth
    TileStoreProc level_tile = nullptr;
    RowStoreProc level_row = nullptr; // null: no depth
};
extern StoreChain store_chain;

void paint_no_row(const StoreRowRec& run, const BrushStateRec& state);
void paint_no_tile(const DabMask& mask, Point offset, const tileinfo& info, PictureRecord* target,
                   BrushStateRec* state);
void paint_no_dab(const DabMask* mask, Point where, const Fixed* position, PictureRecord* target, BrushStateRec* state);

} // namespace bristlon
