#include "bristlon/dynamic/wash.h"

#include "bristlon/host/brush_variant.h"

#include <algorithm>
#include <cmath>

namespace bristlon
{

bool lays_even_wash(const BrushVariant& brush)
{
    const bool has_hairs = brush.dab_type == DabType::WaterColorCamelHair || brush.dab_type == DabType::WaterColorFlat;
    return brush.use_feature_map && has_hairs;
}

float water_by_size(const BrushVariant& brush)
{
    if (!lays_even_wash(brush))
        return 1;
    constexpr float usual_radius = 24;
    // Water runs as far as the root of its amount: less, and a small stroke keeps its width. A large brush gets as much
    // as evens it out and still dries.
    const float size = brush.radius / usual_radius, root = std::sqrt(size);
    return size < 1 ? size * root : root * std::sqrt(root);
}

double even_wash_weight(double distance)
{
    constexpr double in_the_middle = 0.57, most = 3;
    return std::min(in_the_middle / std::sqrt(1 - distance * distance), most);
}

float paint_of_one_pass(const BrushVariant& brush)
{
    constexpr float passing_hairs = 7;
    return lays_even_wash(brush) ? passing_hairs * brush.opacity : 0;
}

} // namespace bristlon
