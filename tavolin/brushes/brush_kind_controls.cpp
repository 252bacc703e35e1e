#include "tavolin/brushes/brush_kind_controls.h"

#include "tavolin/brushes/brush_controls.h"
#include "tavolin/brushes/brush_kind.h"
#include "tavolin/brushes/control_features.h"
#include "tavolin/brushes/control_table.h"
#include "tavolin/brushes/methods.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"

using namespace brush_features;

namespace
{

// Objects that are no controls, but mean nothing without theirs.
constexpr struct {
    int16_t object;
    bool (*has)(const BrushVariant& variant);
} companions[] = {
    {objects::brush_submethod, chooses_its_method},
    {objects::wind_direction, flows},
    {objects::wind_degrees, flows},
    {objects::clone_location_text, clones},
    {objects::clone_type, clones},
    {objects::obey_source_selection, is_cloning_method},
    {objects::copy_source_selection, is_cloning_method},
};

} // namespace

bool has_bristle_tip(const BrushVariant& variant)
{
    const bool deforms = variant.behavior_flags & BehaviorFlags::DeformableBrush;
    return is_oil(variant) || (deforms && has_loose_hairs(variant));
}

bool can_draw_depth(const BrushVariant& variant)
{
    const bool is_wet = is_classic(variant) && variant.wet;
    return !is_wet && !is_liquid_ink_dab_type(variant.dab_type) && !is_water_color_dab(variant.dab_type);
}

bool withdraw_depth(BrushVariant& variant)
{
    if (can_draw_depth(variant) || !(variant.z_drawing_mask & ImpastoDrawFlags::DrawDepth))
        return false;
    variant.z_drawing_mask &= uint16_t(~ImpastoDrawFlags::DrawDepth);
    variant.z_drawing_mask |= ImpastoDrawFlags::DrawColor;
    return true;
}

void enable_brush_controls(const BrushVariant& variant)
{
    for (const BrushControl& control : brush_controls()) {
        const BrushControl* const expression = expression_above(control);
        if (!control.has && !expression)
            continue;
        const bool matters =
            !expression || brush_control_value(variant, expression->id) == Fixed(ExpressionSource::Angle);
        EnableObjects(matters && (!control.has || control.has(variant)), control.object, false);
    }
    for (const auto& [object, has] : companions)
        EnableObjects(has(variant), object, false);
}
