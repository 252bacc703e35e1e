#pragma once

#include "platform/toolbox/types.h"

struct frisket;

// Friskets as curves, as polygons, and back. All of it includes the holes and the members of groups.

// A polygon in place of the curves, which stay for later; it strays from them by less than `tolerance`.
inline constexpr Fixed quarter_pixel = 0x4000;
void points_from_control_points(frisket& path, Fixed tolerance = quarter_pixel);

// Control points that follow the polygon closely. `tight` rounds fewer of its corners.
void fit_frisket_curves(frisket& path, bool tight);

void clean_frisket_polygon(frisket& path); // without repeated points and those in the middle of a line
void smooth_frisket(frisket& path);        // its corners become round
