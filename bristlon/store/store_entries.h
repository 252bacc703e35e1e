#pragma once

#include "bristlon/store/store_row.h"

// Store one dab: clip it to the picture, ready the tiles under it for the change, and run the chosen tile procedure
// over them. The method chooses the entry.

// Watercolour, on watercolour layers only. The application tells wet methods by it.
void wet_store(const DabMask* mask, Point where, const Fixed* position, PictureRecord* target, BrushStateRec* state);
void digital_wet_store(const DabMask* mask, Point where, const Fixed* position, PictureRecord* target,
                       BrushStateRec* state);

namespace bristlon
{

void store_dab_image(const DabMask* mask, Point where, const Fixed* position, PictureRecord* target,
                     BrushStateRec* state);
void store_dab_channel(const DabMask* mask, Point where, const Fixed* position, PictureRecord* target,
                       BrushStateRec* state);
void store_dab_eraser(const DabMask* mask, Point where, const Fixed* position, PictureRecord* target,
                      BrushStateRec* state);
void store_dab_clone(const DabMask* mask, Point where, const Fixed* position, PictureRecord* target,
                     BrushStateRec* state);
void store_dab_filtered_grain(const DabMask* mask, Point where, const Fixed* position, PictureRecord* target,
                              BrushStateRec* state);
void store_dab_drop(const DabMask* mask, Point where, const Fixed* position, PictureRecord* target,
                    BrushStateRec* state);

void store_level_image(const DabMask* mask, Point where, const Fixed* position, PictureRecord* target,
                       BrushStateRec* state);
void store_level_with_well(const DabMask* mask, Point where, const Fixed* position, PictureRecord* target,
                           BrushStateRec* state);
void store_level_drop(const DabMask* mask, Point where, const Fixed* position, PictureRecord* target,
                      BrushStateRec* state);

// The eraser dab's tile procedure.
void tile_rows_eraser(const DabMask& mask, Point offset, const tileinfo& info, PictureRecord* target,
                      BrushStateRec* state);

} // namespace bristlon
