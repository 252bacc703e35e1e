#pragma once

#include "bristlon/store/store_row.h"

namespace bristlon
{

// Give a run its source pixels through a clone mapping of several points. Where the clone source has none the dab
// covers nothing: transparency cannot tell, since the top bytes of a document are its selection.
void clone_row_fill_affine(const StoreRowRec& run, uint8_t* mask);
void clone_row_fill_bilinear(const StoreRowRec& run, uint8_t* mask);
void clone_row_fill_perspective(const StoreRowRec& run, uint8_t* mask);

} // namespace bristlon
