#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/document/guide_changes.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/preset_list.h"
#include "tavolin/interface/value_commands.h"

// What interface objects set on composition guides.

namespace
{

using enum CompositionGuide;

template <CompositionGuide guide>
void add_preset(const palette_obj&)
{
    if (const auto name = ask_preset_name(chosen_guide_preset(guide), [] { return guide_preset_names(guide); });
        name && !save_guide_preset(guide, *name))
        show_alert_message(message_not_saved);
}

template <CompositionGuide guide>
void delete_chosen_preset(const palette_obj&)
{
    delete_guide_preset(guide, chosen_guide_preset(guide));
}

void set_orientation(const palette_obj& sender)
{
    GoldenGridParam guide = current_golden_grid_param();
    guide.orientation = uint8_t(sender.GetShortValue() & 7);
    change_divine_proportion(guide);
}

void leave_to_swatch(const palette_obj&) {}

const ValueCommands values = {
    {788, nullptr, set_in_palette<objects::enable_golden_section_update>},
    {789, holds_short, set_in_palette<objects::golden_presets_popup>},
    {790, nullptr, add_preset<DivineProportion>},
    {791, nullptr, delete_chosen_preset<DivineProportion>},
    {792, holds_short, set_orientation},
    {793, holds_fixed, set_in_palette<objects::golden_size>},
    {794, holds_fixed, set_in_palette<objects::golden_angle>},
    {795, nullptr, leave_to_swatch},
    {796, holds_state, set_in_palette<objects::golden_grid_update>},
    {797, nullptr, leave_to_swatch},
    {798, holds_state, set_in_palette<objects::golden_spiral_update>},
    {799, nullptr, leave_to_swatch},
    {800, holds_state, set_in_palette<objects::golden_axis_update>},
    {801, holds_fixed, set_in_palette<objects::golden_opacity>},
    {802, holds_fixed, set_in_palette<objects::golden_levels>},
    {803, nullptr, set_in_palette<objects::enable_layout_grid_update>},
    {804, holds_short, set_in_palette<objects::layout_grid_presets_popup>},
    {805, nullptr, add_preset<LayoutGrid>},
    {806, nullptr, delete_chosen_preset<LayoutGrid>},
    {807, holds_fixed, set_in_palette<objects::layout_grid_vertical>},
    {808, holds_fixed, set_in_palette<objects::layout_grid_horizontal>},
    {809, nullptr, leave_to_swatch},
    {810, holds_state, set_in_palette<objects::layout_grid_vertical_color_update>},
    {811, nullptr, leave_to_swatch},
    {812, holds_state, set_in_palette<objects::layout_grid_horizontal_color_update>},
    {813, holds_fixed, set_in_palette<objects::layout_grid_opacity>},
    {814, holds_state, set_in_palette<objects::layout_grid_sync_update>},
    {815, holds_fixed, set_in_palette<objects::layout_grid_angle>},
    {816, holds_fixed, set_in_palette<objects::layout_grid_size_vertical>},
    {817, holds_fixed, set_in_palette<objects::layout_grid_size_horizontal>},
    {818, holds_state, set_in_palette<objects::layout_grid_size_sync_update>},
};

} // namespace
