#include "tavolin/commands/value_commands.h"

#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/object_registry.h"
#include "tavolin/interface/value_commands.h"
#include "tavolin/painting/brush_controls.h"
#include "tavolin/upcalls/command_scope.h"

#include <algorithm>
#include <iterator>

namespace
{

// Commands that do what a palette does when the painter sets one of its objects.
struct ObjectCommand {
    int number;
    int16_t object;
};
constexpr ObjectCommand object_commands[] = {
    // Colors
    {303, objects::background_color},
    {304, objects::color_blue},
    {366, objects::current_color},
    {411, objects::color_green},
    {460, objects::color_red},
    // Mixer
    {422, objects::mixer_brush_size},
    {423, objects::mixer_tool},
    // Paint bucket
    {349, objects::bucket_feather},
    {350, objects::bucket_tolerance},
    {400, objects::fill_with},
    {526, objects::bucket_anti_alias},
    // Shapes
    {468, objects::shape_stroke_width},
    {583, objects::shape_fill},
    {585, objects::shape_stroke},
    // Texts
    {471, objects::text_align},
    {472, objects::text_blur},
    {473, objects::text_blur_direction},
    {474, objects::text_composite_method},
    {475, objects::text_curve_centering},
    {476, objects::text_curve_style},
    {477, objects::text_font},
    {478, objects::text_leading},
    {479, objects::text_opacity},
    {480, objects::text_point_size},
    {481, objects::text_settings_for},
    {482, objects::text_shadow_state},
    {483, objects::text_tracking},
    {591, objects::text_directional_blur},
    // Underpainting
    {745, objects::smart_blur_slider},
    {766, objects::edge_slider},
    {767, objects::edge_effect_type},
    {768, objects::underpainting_style},
    {769, objects::up_add_preset},
    {770, objects::up_delete_preset},
    {771, objects::up_set_hue},
    {772, objects::up_set_saturation},
    {773, objects::up_set_value},
    {774, objects::up_set_contrast},
    {775, objects::up_set_brightness},
    {776, objects::up_set_colorscheme},
    // Auto-painting
    {750, objects::ap_script_playing},
    {751, objects::ap_script_stopping},
    {752, objects::autopaint_stroke},
    {753, objects::autopaint_randomness_slider},
    {754, objects::autopaint_pres_rnd_update},
    {755, objects::autopaint_pressure_slider},
    {756, objects::autopaint_length_rnd_update},
    {757, objects::autopaint_length_slider},
    {758, objects::autopaint_direction_rnd_update},
    {759, objects::autopaint_direction_slider},
    {760, objects::autopaint_size_slider},
    {762, objects::ap_enable_smart_settings},
    {763, objects::ap_speed},
    {825, objects::auto_painting_style},
    {826, objects::auto_painting_color},
};

bool holds_value_for(const ValueSetter& setter, const palette_obj* sender)
{
    return !setter.holds_value || (sender && (sender->*setter.holds_value)());
}

} // namespace

bool run_value_command(int number, const palette_obj* sender)
{
    const palette_obj nobody;
    const ValueSetter* const command = find_value_command(number);
    const auto* const object = std::ranges::find(object_commands, number, &ObjectCommand::number);
    if (!command && object == std::end(object_commands))
        return false;
    if ((command && !holds_value_for(*command, sender)) || !CommandScope::Enter(number))
        return true;
    if (command)
        command->set(sender ? *sender : nobody);
    else
        take_value_in_palette(object->object, sender ? *sender : nobody);
    CommandScope::Leave();
    return true;
}

void take_value_of(const palette_obj& sender)
{
    const ValueSetter* const value = find_object_value(sender.ObjectId());
    if (value && holds_value_for(*value, &sender))
        value->set(sender);
    else if (!value && !set_brush_control_from(sender))
        take_value_in_palette(sender.ObjectId(), sender);
}
