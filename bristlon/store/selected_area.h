#pragma once

#include "bristlon/host/brush_state.h"
#include "nxcore/geometry/rect.h"

#include <cstdint>
#include <memory>

struct picture_record;

namespace bristlon
{

SelectionKind selection_of(const picture_record& document);

// How far each pixel of an area takes paint, 0 to 255; nothing where all take it. What lies beside the document is not
// selected. `h` and `v`: from the area's pixels to the document's.
std::shared_ptr<const uint8_t[]> read_selection(const picture_record& document, const TNxRect& area, int h, int v,
                                                SelectionKind kind);

} // namespace bristlon
