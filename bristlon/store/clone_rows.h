#pragma once

#include "bristlon/store/store_row.h"

namespace bristlon
{

// Give a run its source pixels through a clone mapping of several points: what lies under the run, with the clone
// source's pixels where it has any. The others count as transparent.
void clone_row_fill_affine(const StoreRowRec& run, const BrushStateRec& state);
void clone_row_fill_bilinear(const StoreRowRec& run, const BrushStateRec& state);
void clone_row_fill_perspective(const StoreRowRec& run, const BrushStateRec& state);

} // namespace bristlon
