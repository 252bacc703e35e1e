#pragma once

#include "bristlon/wet/digital_wet.h"
#include "riplib/picture_database.h"
#include "tavolin/document/picture.h"
#include "tavolin/document/rects.h"

#include <vector>

// Covers a rectangle of the document with paint that is still wet, on the document itself or on one of its layers.
inline void wet_area(picture& owner, const Rect& area, uint32_t paint = 0x60803010)
{
    if (!owner.digital_wet)
        owner.digital_wet = new DigitalWet(&owner, 153, true);
    const std::vector<uint32_t> row(size_t(rect_width(area)), paint);
    for (int v = area.top; v < area.bottom; ++v)
        owner.digital_wet_plane->pb_put(v - owner.origin_v, area.left - owner.origin_h, int(row.size()), row.data());
    owner.digital_wet->SetWetRect(&owner);
}
