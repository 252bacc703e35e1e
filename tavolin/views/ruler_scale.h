#pragma once

#include "nxcore/geometry/rect.h"
#include "tavolin/base/dialogs/units.h"

#include <cstdint>
#include <vector>

struct canvas;

// What rulers measure in, row by row of their menu, whose texts stand in its resource.
inline constexpr int16_t ruler_units[] = {kPixels, kInches, kCentimetres, kPoints, kPicas};

// How the rulers of a document are divided at its present zoom. Numbers stay as far apart as they need to be read.
struct RulerScale {
    int units = 1;      // from one number to the next
    double major = 0;   // the same in pixels of the picture
    double spacing = 0; // and in those of the window
    int divisions = 0;  // by shorter ticks; 0: there are none
};
RulerScale ruler_scale(const canvas& document);

// What stands at the k-th of `divisions` parts, in pixels at scale 1.
int ruler_tick_length(int16_t unit, int divisions, int k);

// While the rulers are shown and tools snap to them. A 16.16 point of the picture.
TNxPoint snap_point_to_ruler_ticks(const canvas& document, TNxPoint point);
