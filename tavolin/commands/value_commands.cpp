#include "tavolin/commands/value_commands.h"

#include "tavolin/brushes/methods.h"
#include "tavolin/cloning/clone_source.h"
#include "tavolin/document/canvas.h"
#include "tavolin/interface/palette_object.h"
#include "tavolin/layers/layer_attributes.h"
#include "tavolin/layers/layer_options.h"
#include "tavolin/painting/brush_controls.h"
#include "tavolin/painting/brush_kind.h"
#include "tavolin/painting/brush_values.h"
#include "tavolin/painting/engine_state.h"
#include "tavolin/upcalls/command_scope.h"
#include "tavolin/views/tools/tool_holder.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace
{

// The number of a command, or the id of an object.
struct ValueSetter {
    int number;
    bool (palette_obj::*holds_value)() const; // null: it needs none
    void (*set)(const palette_obj& sender);
};

constexpr auto holds_fixed = &palette_obj::HasFixedValue;
constexpr auto holds_short = &palette_obj::HasShortValue;
constexpr auto holds_state = &palette_obj::HasStateValue;

void set_layer_opacity(const palette_obj& sender)
{
    if (canvas* const document = current_document())
        set_selected_layers_opacity(*document, uint16_t(std::clamp(sender.GetFixedValue(), 0, 0xFFFF)));
}

void reset_tool(const palette_obj&)
{
    Tools::current_tool().ResetTool();
}

constexpr ValueSetter value_commands[] = {
    {405, holds_fixed, set_layer_opacity},
    {522, holds_state, [](const palette_obj& sender) { set_auto_select_layer(sender.GetState()); }},
    {573, holds_state, [](const palette_obj& sender) { set_pick_up_underlying_color(sender.GetState()); }},
    {575, holds_state, [](const palette_obj& sender) { set_preserve_transparency(sender.GetState()); }},
    {641, nullptr, [](const palette_obj&) { set_auto_select_layer(false); }},
    {733, nullptr, reset_tool},
    {734, nullptr, reset_tool},
    {735, nullptr, reset_tool},
    {736, nullptr, reset_tool},
    {737, nullptr, reset_tool},
    {738, nullptr, reset_tool},
};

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

constexpr ValueSetter brush_values[] = {
    {0, holds_state, [](const palette_obj& sender) { set_four_point_tiling(sender.GetState()); }},
    {49, holds_fixed,
     [](const palette_obj& sender) {
         set_brush_grain(as_number(sender));
         commit_brush_grain();
     }},
    {55, holds_short,
     [](const palette_obj& sender) {
         choose_method_in({MethodCategory(sender.GetShortValue()), 0});
     }},
    {75, holds_fixed,
     [](const palette_obj& sender) {
         set_brush_opacity(as_number(sender));
         commit_brush_opacity();
     }},
    {80, holds_fixed,
     [](const palette_obj& sender) {
         set_brush_radius(std::exp(as_number(sender))); // steps are even for the eye
         commit_brush_radius();
     }},
    {86, holds_short,
     [](const palette_obj& sender) {
         choose_method_in({find_method(current_variant().pen_type).category, sender.GetShortValue()});
     }},
    {102, holds_short,
     [](const palette_obj& sender) { set_clone_type(uint8_t(sender.GetShortValue()), false, false); }},
    {114, holds_state, [](const palette_obj& sender) { set_copy_source_selection(sender.GetState()); }},
    {155, holds_short,
     [](const palette_obj& sender) {
         if (holds(sender, DabType::DigitalOilTool))
             choose_dab_type(DabType(sender.GetShortValue()));
     }},
    {242, holds_state, [](const palette_obj& sender) { set_obey_source_selection(sender.GetState()); }},
    {306, holds_short,
     [](const palette_obj& sender) {
         if (holds(sender, StrokeType::DuridAzar))
             choose_stroke_type(StrokeType(sender.GetShortValue()));
     }},
};

template <size_t count>
const ValueSetter* find_setter(const ValueSetter (&setters)[count], int number)
{
    const auto found = std::ranges::find(setters, number, &ValueSetter::number);
    return found == std::end(setters) ? nullptr : found;
}

bool holds_value_for(const ValueSetter& setter, const palette_obj* sender)
{
    return !setter.holds_value || (sender && (sender->*setter.holds_value)());
}

} // namespace

bool run_value_command(int number, const palette_obj* sender)
{
    const ValueSetter* const command = find_setter(value_commands, number);
    if (!command)
        return false;
    const palette_obj nobody;
    if (holds_value_for(*command, sender) && CommandScope::Enter(number)) {
        command->set(sender ? *sender : nobody);
        CommandScope::Leave();
    }
    return true;
}

void take_value_of(const palette_obj& sender)
{
    const ValueSetter* const value = find_setter(brush_values, sender.ObjectId());
    if (!value)
        set_brush_control_from(sender);
    else if (holds_value_for(*value, &sender))
        value->set(sender);
}
