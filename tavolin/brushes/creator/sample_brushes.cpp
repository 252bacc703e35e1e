#include "tavolin/brushes/creator/sample_brushes.h"

#include "bristlon/shared/fixed_math.h"
#include "tavolin/brushes/brush_controls.h"
#include "tavolin/brushes/control_table.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace
{

constexpr float least_radius = 0.5f, greatest_radius = 250;

// The sliders of the brush's controls. What only a mouse makes of a brush is no part of its character.
const std::vector<BrushControl>& sliders()
{
    static const std::vector<BrushControl> found = [] {
        std::vector<BrushControl> all(brush_controls().begin(), brush_controls().end());
        std::erase_if(all, [](const BrushControl& control) {
            return !control.IsWide() || control.IsOwnValue() || control.section == BrushSection::None ||
                   control.section == BrushSection::Mouse;
        });
        return all;
    }();
    return found;
}

} // namespace

BrushVariant brush_by_chance(const BrushVariant& brush, float strength, std::minstd_rand& chance)
{
    std::uniform_real_distribution<float> away(-strength, strength);
    const auto moved = [&](float value, const ControlRange& range) {
        const auto& [least, greatest, form] = range;
        return std::clamp(value + away(chance) * (greatest - least), std::min(value, least), std::max(value, greatest));
    };
    BrushVariant varied = brush;
    for (const BrushControl& control : sliders()) {
        const auto value = float(brush_control_value(brush, control.id) / 65536.0);
        change_brush_control(varied, control.id, to_fixed(moved(value, control.range)));
    }
    varied.opacity = moved(brush.opacity, {0.05f, 1});
    varied.grain = moved(brush.grain, {0, 1});
    varied.radius = std::clamp(brush.radius * std::exp(2 * away(chance)), least_radius, greatest_radius);
    return varied;
}

BrushVariant brush_between(const BrushVariant& first, const BrushVariant& second, float part)
{
    const auto mixed = [part](float from, float to) { return from + part * (to - from); };
    BrushVariant between = is_nearer_to_second(part) ? second : first;
    for (const BrushControl& control : sliders()) {
        const auto from = float(brush_control_value(first, control.id) / 65536.0);
        const auto to = float(brush_control_value(second, control.id) / 65536.0);
        if (part > 0 && part < 1)
            change_brush_control(between, control.id, to_fixed(mixed(from, to)));
    }
    between.opacity = mixed(first.opacity, second.opacity);
    between.grain = mixed(first.grain, second.grain);
    between.radius = first.radius * std::pow(second.radius / first.radius, part);
    return between;
}
