#pragma once

#include "bristlon/store/store_row.h"

// Cut the part of a dab that lies on one tile into runs, each with the rows that the method reads, and hand them to
// the method's row procedure.

namespace bristlon
{

void tile_rows_plain(const DabMask& mask, Point offset, const tileinfo& info, PictureRecord* target,
                     BrushStateRec* state);
void tile_rows_grain(const DabMask& mask, Point offset, const tileinfo& info, PictureRecord* target,
                     BrushStateRec* state);
void tile_rows_source(const DabMask& mask, Point offset, const tileinfo& info, PictureRecord* target,
                      BrushStateRec* state);
void tile_rows_grain_source(const DabMask& mask, Point offset, const tileinfo& info, PictureRecord* target,
                            BrushStateRec* state);
void tile_rows_level_well(const DabMask& mask, Point offset, const tileinfo& info, PictureRecord* target,
                          BrushStateRec* state);
void tile_rows_channel(const DabMask& mask, Point offset, const tileinfo& info, PictureRecord* target,
                       BrushStateRec* state);
void tile_rows_channel_grain(const DabMask& mask, Point offset, const tileinfo& info, PictureRecord* target,
                             BrushStateRec* state);
void tile_rows_wet(const DabMask& mask, Point offset, const tileinfo& info, PictureRecord* target,
                   BrushStateRec* state);
void tile_rows_digital_wet(const DabMask& mask, Point offset, const tileinfo& info, PictureRecord* target,
                           BrushStateRec* state);
void tile_rows_mixing_wash(const DabMask& mask, Point offset, const tileinfo& info, PictureRecord* target,
                           BrushStateRec* state); // slot 1: what the stroke found, 2: its own paint, or null

} // namespace bristlon
