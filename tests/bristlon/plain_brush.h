#pragma once

#include "bristlon/host/brush_variant.h"

// Round, 20 pixels wide, and without any chance.
inline BrushVariant plain_brush()
{
    BrushVariant brush;
    brush.variant_name = "Plain";
    brush.radius = 10;
    brush.min_radius_fraction = 1;
    brush.radius_log = brush.squeeze_log = 1.01f;
    brush.thinness = 1;
    brush.min_x_squeeze = brush.min_y_squeeze = brush.max_x_squeeze = brush.max_y_squeeze = 1;
    brush.profile = DabProfile::Linear;
    brush.opacity = brush.grain = brush.max_grain = brush.resat = 1;
    brush.advance = 0.2f;
    brush.min_advance = 0.5f;
    brush.speckle_scale = brush.factor = 1;
    return brush;
}
