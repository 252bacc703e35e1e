#include "tavolin/views/brush_footprint.h"

#include "bristlon/dabs/preview.h"
#include "bristlon/engine/rake.h"
#include "bristlon/host/brush_kinds.h"
#include "tavolin/brushes/tilt_mapping.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace
{

constexpr double flat_share = 0.9;

float half(double side)
{
    return float(std::max(std::trunc(side), 1.0)) / 2;
}

// A tip that bends, on one of the brushes that lay bristles or flat dabs.
bool has_deformable_tip(const BrushVariant& brush)
{
    return brush.behavior_flags & BehaviorFlags::DeformableBrush && has_loose_hairs(brush.dab_type);
}

} // namespace

int dab_side(const BrushVariant& brush, double zoom)
{
    const double size = brush.radius * zoom * (is_flat_dab(brush.dab_type) ? flat_share : 1);
    if (brush.dab_type == DabType::SinglePixel)
        return 1;
    if (brush.dab_type == DabType::StaticBristle)
        return int((size + 1) * 2);
    return int(size) * 2 + 5;
}

BrushFootprint brush_footprint(const BrushVariant& brush, double zoom, double tilt)
{
    const double side = dab_side(brush, zoom);
    if (is_flat_dab(brush.dab_type))
        return {half(0.3 * side), half(side), 0, false};
    constexpr double flattest_tip = 0.15;
    if (has_deformable_tip(brush))
        return {half(side * std::max(double(brush.dm_roundness), flattest_tip)), half(side), 0, false};
    if (is_knife_dab(brush.dab_type))
        return {half(side), half(0.05 * side), 0, false};
    const float angle = 360 - float(brush.base_angle * 180 / std::numbers::pi);
    if (!variant_squeezed(brush))
        return {half(side), half(side * brush.thinness), angle, false};
    const double t = tilt_map(tilt);
    return {half(side * (brush.max_x_squeeze + t * (brush.min_x_squeeze - brush.max_x_squeeze))),
            half(side * (brush.max_y_squeeze + t * (brush.min_y_squeeze - brush.max_y_squeeze))), angle, true};
}

double angle_by_view(const BrushVariant& brush, Fixed view_rotation)
{
    const ExpressionSource source = brush.angle_animator;
    const bool by_hand = source == ExpressionSource::Angle || source == ExpressionSource::Bearing ||
                         source == ExpressionSource::Rotation;
    return by_hand ? 0 : view_rotation / 65536.0;
}

std::optional<RakeEnds> rake_ends(const BrushVariant& brush, double zoom, double heading)
{
    constexpr int most_bristles = 30;
    constexpr double half_turn = std::numbers::pi;
    const int count = std::clamp<int>(brush.njitter, 0, most_bristles);
    if (painted_stroke(brush) != StrokeType::Rake || count == 0 || brush.contact_angle <= 0)
        return {};
    double least = 0, most = 0; // of those that touch the paper
    for (int i = 0; i < count; ++i) {
        const double offset =
            std::remainder(2 * half_turn * i / count - GetCurrentDirection() / 65536.0, 2 * half_turn);
        if (std::abs(offset) > brush.contact_angle)
            continue;
        const double spread = brush.pressure_radius ? offset * half_turn / 2 / brush.contact_angle : offset;
        least = std::min(least, spread);
        most = std::max(most, spread);
    }
    const double reach = zoom * brush.bristle_scale * brush.radius;
    const double across_x = -std::sin(heading) * reach, across_y = std::cos(heading) * reach;
    return RakeEnds{float(least * across_x), float(least * across_y), float(most * across_x), float(most * across_y)};
}
