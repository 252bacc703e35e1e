#pragma once

#include "bristlon/host/brush_variant.h"

// It flows on far beyond its stroke.
inline BrushVariant far_flowing_wash(BrushVariant brush)
{
    brush.pen_type = PaintMethod::GrainWetSubtractive;
    brush.wet = true;
    brush.wetness = 300;
    brush.dry_rate = 0.01f;
    brush.diffusion_amount = 0.5f;
    return brush;
}
