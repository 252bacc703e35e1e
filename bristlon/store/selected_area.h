#pragma once

#include "bristlon/host/brush_state.h"
#include "nxcore/geometry/rect.h"

#include <cstdint>
#include <memory>

struct PictureRecord;

namespace bristlon
{

SelectionKind selection_of(const PictureRecord& document);

// How far each pixel of an area takes paint, 0 to 255; nothing where all take it. What lies beside the document is not
// selected. `h` and `v`: from the area's pixels to the document's.
std::shared_ptr<const uint8_t[]> read_selection(const PictureRecord& document, const TNxRect& area, int h, int v,
                                                SelectionKind kind);

// Whether the selection lets the stroke reach a pixel of its layer. A brush with paint of its own takes up none beyond.
bool is_in_reach(int h, int v);

} // namespace bristlon
