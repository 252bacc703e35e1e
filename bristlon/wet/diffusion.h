#pragma once

#include "platform/toolbox/types.h"

struct PictureRecord;

namespace bristlon
{

// Lets wet paint creep: in every pass each cell gives pigment to the lightest place near it, helped by the paper, but
// never out of the document's selection. The area must lie in the picture, and its tiles be ready for the change. False
// without memory.
bool diffuse_wet_paint(PictureRecord& owner, const PictureRecord& document, const Rect& area, int passes);

// Cells that have crept carry a mark and stay where they are until it is cleared.
constexpr uint32_t diffused_mark = 0x02000000;

} // namespace bristlon
