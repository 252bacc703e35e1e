#pragma once

#include <cstdint>

// The classic dabs are drawn ahead of the stroke: one for every size, angle and squeeze that it may need.

enum BuildBrushResult : int16_t {
    kBrushBuilt = 0, // also when the variant needs no table
    kBrushCancelled = 1,
    kBrushNoMemory = 11,
    kBrushNoCapturedDab = 292,
};

// To be called after every change of the variant's shape. The captured dab is an 8-bit image of the size that
// the context tells, or null; a null title shows no progress. What went wrong has been told to the user.
// After a failure the applied variant's `radius` is 0, unless the dabs of before are still there.
int16_t build_brush(const uint8_t* captured_dab, const char* progress_title);
void dispose_brush();
