#include "tavolin/views/brush_footprint.h"

#include "tavolin/painting/tilt_mapping.h"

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

bool is_squeezed(const BrushVariant& brush)
{
    return std::min({brush.min_x_squeeze, brush.min_y_squeeze, brush.max_x_squeeze, brush.max_y_squeeze}) < 1;
}

} // namespace

bool is_flat_dab(DabType type)
{
    return type == DabType::Flat || type == DabType::LiquidInkFlat || type == DabType::WaterColorFlat ||
           type == DabType::BlendFlat;
}

bool is_knife_dab(DabType type)
{
    return type == DabType::PaletteKnife || type == DabType::LiquidInkPaletteKnife ||
           type == DabType::WaterColorPaletteKnife;
}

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
    if (is_knife_dab(brush.dab_type))
        return {half(side), half(0.05 * side), 0, false};
    const float angle = 360 - float(brush.base_angle * 180 / std::numbers::pi);
    if (!is_squeezed(brush))
        return {half(side), half(side * brush.thinness), angle, false};
    const double t = tilt_map(tilt);
    return {half(side * (brush.max_x_squeeze + t * (brush.min_x_squeeze - brush.max_x_squeeze))),
            half(side * (brush.max_y_squeeze + t * (brush.min_y_squeeze - brush.max_y_squeeze))), angle, true};
}
