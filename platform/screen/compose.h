#pragma once

#include "platform/screen/surface.h"
#include "platform/windows/handles.h"

#include <cstdint>

// Puts a part of one surface onto another of the same pixels, at an offset: frame = source + (dx, dy).
struct ComposeStep {
    const Surface& frame;
    const Surface& source;
    int32_t dx, dy;
    RECT part; // of the frame
};

void fill_part(const Surface& frame, const RECT& part, uint32_t colour);

// Darkens a part that lies around a window, most beside its edge. The light comes a little from above.
void shade_part(const Surface& frame, const RECT& part, const RECT& window, int size);

void copy_part(const ComposeStep& step);
void fade_part(const ComposeStep& step, uint32_t opacity);  // the top byte doesn't count
void blend_part(const ComposeStep& step, uint32_t opacity); // premultiplied alpha
