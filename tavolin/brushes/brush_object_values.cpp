#include "tavolin/brushes/brush_kind.h"
#include "tavolin/brushes/brush_values.h"
#include "tavolin/brushes/methods.h"
#include "tavolin/brushes/variant_swap.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/value_commands.h"

#include <cmath>

// What interface objects set on the brush, beyond its plain controls (brushes/brush_controls.h).

namespace
{

float as_number(const palette_obj& sender)
{
    return float(sender.GetFixedValue() / 65536.0);
}

// Whether a pop-up holds one of the kinds from 0 to `last`.
template <class Kind>
bool holds(const palette_obj& sender, Kind last)
{
    return sender.GetShortValue() >= 0 && sender.GetShortValue() <= int16_t(last);
}

void choose_method_in(MethodPlace place)
{
    if (const std::optional<PaintMethod> method = method_at(place))
        choose_method(*method);
}

const ObjectValues values = {
    {objects::brush_grain, holds_fixed,
     [](const palette_obj& sender) {
         set_brush_grain(as_number(sender));
         commit_brush_grain();
     }},
    {objects::brush_method, holds_short,
     [](const palette_obj& sender) {
         choose_method_in({MethodCategory(sender.GetShortValue()), 0});
     }},
    {objects::brush_opacity, holds_fixed,
     [](const palette_obj& sender) {
         set_brush_opacity(as_number(sender));
         commit_brush_opacity();
     }},
    {objects::brush_size, holds_fixed,
     [](const palette_obj& sender) {
         set_brush_radius(std::exp(as_number(sender))); // steps are even for the eye
         commit_brush_radius();
     }},
    {objects::brush_submethod, holds_short,
     [](const palette_obj& sender) {
         choose_method_in({find_method(brush_in_hand().pen_type).category, sender.GetShortValue()});
     }},
    {objects::dab_type, holds_short,
     [](const palette_obj& sender) {
         if (holds(sender, DabType::DigitalOilTool))
             choose_dab_type(DabType(sender.GetShortValue()));
     }},
    {objects::stroke_type, holds_short,
     [](const palette_obj& sender) {
         if (holds(sender, StrokeType::DuridAzar))
             choose_stroke_type(StrokeType(sender.GetShortValue()));
     }},
};

} // namespace
