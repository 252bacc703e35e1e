#pragma once

#include "nxcore/geometry/plane_point.h"
#include "tavolin/effects/effect_surface.h"

#include "platform/toolbox/types.h"

// Bends a whole picture in one of a few ways.

enum class QuickWarpKind : int16_t { Lens = 0, Bulge = 1, Pinch = 2, Twist = 3, Ripple = 4 };

struct QuickWarp {
    int16_t kind = int16_t(QuickWarpKind::Lens);
    Fixed power = 0x20000; // of the lens and the ripple
    Fixed amount = 0x20000;
};

// Where a place takes its colour from. Places go from 0 to 1 in both directions.
PlanePoint quick_warp_map(const QuickWarp& warp, PlanePoint place);

EffectWork warp_quickly(const QuickWarp& warp);

// Asks for the settings.
void quick_warp_command();
