#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>

struct BrushStateRec;
struct PictureRecord;

namespace bristlon
{

// The mean depth around the dab, toward which depth procedures smooth.
extern uint16_t mean_level;
void measure_mean_level(PictureRecord& target, Point where, const BrushStateRec& state);

// Raise the depths that the brush carries by the dab's depth, and smear them along its way since the last dab.
void depth_well_raise(uint32_t* depths, int count);
void depth_well_smear(uint32_t* depths, int stride, int rows, int columns, int dv, int dh);

} // namespace bristlon
