#include "bristlon/dynamic/bristles/spray_brush.h"

#include "bristlon/dynamic/spray_cone.h"
#include "bristlon/dynamic/step_expression.h"
#include "bristlon/engine/state.h"

#include <algorithm>

using namespace bristlon;

void CSprayBrush::PreparePoints(const BrushTrackingState*, const BrushTrackingState* current, bool option_key)
{
    constexpr float steepest = 0.78549814f; // a little beyond an eighth of a turn
    constexpr float steep = 0.7853982f;
    const BrushVariant& brush = variant();
    const PointGeometry pen = point_geometry(*current);
    const SprayCone cone(pen.tilt >= steep ? steepest : pen.tilt, pen.bearing, brush.spread, option_key);
    const float smallest = brush.min_radius_fraction;
    const float share = smallest + (1 - smallest) * expression_value(size_expression(), *current);
    const float height = cone.HeightFor(brush.radius) * share;
    for (BrushBristle& bristle : m_bristles) {
        const SprayVector ray = cone.Ray(bristle.u, bristle.v);
        if (ray.z >= 0)
            continue; // never lands: it stays where it is
        bristle.x = pen.x - ray.x * height / ray.z;
        bristle.y = pen.y - ray.y * height / ray.z;
    }
}
