#pragma once

#include "bristlon/host/brush_state.h"

struct DabMask;
struct PictureRecord;

namespace bristlon
{

// Readies `color_source` for a cloned dab. False when there is nothing to clone: no source, no memory, or a dab that
// lies outside the source.
bool gather_clone_source(const DabMask& mask, Point where, const BrushStateRec& state);

} // namespace bristlon
