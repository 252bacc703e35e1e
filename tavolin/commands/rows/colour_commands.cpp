#include "tavolin/base/texts/string_table.h"
#include "tavolin/brushes/brush_steps.h"
#include "tavolin/colour/colour_readout.h"
#include "tavolin/colour/colour_set_commands.h"
#include "tavolin/colour/colour_set_opening.h"
#include "tavolin/colour/colours_form.h"
#include "tavolin/colour/mixer_colours.h"
#include "tavolin/colour/mixer_commands.h"
#include "tavolin/colour/mixer_files.h"
#include "tavolin/colour/mixer_pad.h"
#include "tavolin/colour/mixer_pickup.h"
#include "tavolin/colour/printable_colours.h"
#include "tavolin/commands/rows/rows.h"

namespace
{

std::wstring wheel_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Color Wheel", key);
}

// One of the halves is always shown.
void adjust_color_wheel(CommandState& state)
{
    state.enabled = colours_form() != ColoursForm::WithoutNumbers;
    state.title = wheel_text(colours_form() == ColoursForm::WithoutWheel ? L"Show Wheel" : L"Hide Wheel");
}

void adjust_color_info(CommandState& state)
{
    state.enabled = colours_form() != ColoursForm::WithoutWheel;
    state.title = wheel_text(colours_form() == ColoursForm::WithoutNumbers ? L"Show Info" : L"Hide Info");
}

std::wstring wheel_tooltips_menu_text()
{
    return wheel_text(wheel_tells_numbers() ? L"Hide Tooltip" : L"Show Tooltip");
}

void adjust_mixer_color(CommandState& state)
{
    state.enabled = selected_mixer_colour() >= 0;
}

void check_dirty_brush(CommandState& state)
{
    state.checked = dirty_brush_mode();
}

void check_subtractive_mixing(CommandState& state)
{
    state.checked = CColorMixerPad::Instance().MixesSubtractively();
}

void toggle_printable_colors()
{
    set_printable_colors_only(!printable_colours_shown());
}

void check_printable_colors(CommandState& state)
{
    state.checked = printable_colours_shown();
}

constexpr CommandTableRow rows[] = {
    {"MenuColorsPal|Display_as_HSV", 558,
     run<[](const CommandRequest& request) { display_as_hsv_command(request.modifiers); }>,
     always.titled(color_display_menu_text)},
    {"MenuColorsPal|Printable_Colors_Only", no_command_number, run<toggle_printable_colors>,
     always.adjusted(check_printable_colors)},
    {"MenuColorsPal|Show_Hide_Color_Info", 830, run<toggle_color_info>, always.adjusted(adjust_color_info)},
    {"MenuColorsPal|Show_Hide_Color_TTip", 831, run<toggle_wheel_tooltips>, always.titled(wheel_tooltips_menu_text)},
    {"MenuColorsPal|Show_Hide_Color_Wheel", 829, run<toggle_color_wheel>, always.adjusted(adjust_color_wheel)},
    {"MenuColorsPal|Small_Colors", 72, run<small_colors_command>, always.checked(kCompactColours)},
    {"MenuColorsPal|Standard_Colors", 511, run<standard_colors_command>, always.checked(kStandardColours)},
    {"MenuColorsPal|Use_Clone_Color", 596, run<toggle_clone_color>, always.checked(kUsesCloneColour)},

    {"MenuColorSetPal|Append_Color_Set", 721, run<append_color_set>},
    {"MenuColorSetPal|Display_Name", 106, run<toggle_color_set_names>, always.checked(kColourSetNames)},
    {"MenuColorSetPal|Display_as_RGB", 528, run<toggle_color_slider_mode>, always.titled(color_set_display_menu_text)},
    {"MenuColorSetPal|Find_Swatch", 135, run<find_color>},
    {"MenuColorSetPal|New_Color_Set_Image", 186, run<new_color_set_from_image>, when(kDocumentOpen)},
    {"MenuColorSetPal|New_Color_Set_Layer", 187, run<new_color_set_from_layer>, when(kDocumentOpen)},
    {"MenuColorSetPal|New_Color_Set_Sel", 194, run<new_color_set_from_selection>,
     when(kSelectionCanFloat, !kTransformTool).adjusted(adjust_float)},
    {"MenuColorSetPal|New_Empty_Color_Set", 214, run<new_empty_color_set>},
    {"MenuColorSetPal|Open_Color_Set", 224, run<open_color_set>},
    {"MenuColorSetPal|Save_Color_Set", 292, run<save_color_set>},
    {"MenuColorSetPal|Show_Grid", 53, run<toggle_color_set_grid>, always.checked(kColourSetGrid)},

    {"MenuColorSize|16_x_16_Pixels", 0, run<set_square_size, 16, 16>},
    {"MenuColorSize|24_x_24_Pixels", 1, run<set_square_size, 24, 24>},
    {"MenuColorSize|8_x_16_Pixels", 4, run<set_square_size, 8, 16>},
    {"MenuColorSize|8_x_8_Pixels", 3, run<set_square_size, 8, 8>},
    {"MenuColorSize|Customize", 88, run<choose_square_size>},

    {"MenuColorSort|HLS", 355, run<sort_color_set, ColourOrder::HueFirst>},
    {"MenuColorSort|LHS", 356, run<sort_color_set, ColourOrder::LightFirst>},
    {"MenuColorSort|SHL", 358, run<sort_color_set, ColourOrder::SaturationFirst>},
    {"MenuColorSort|Saved", 357, run<sort_color_set, ColourOrder::Saved>},

    {"MenuMixerPal|Add_Swatch_to_Color_Set", 9, run<add_mixer_color_to_set>, always.adjusted(adjust_mixer_color)},
    {"MenuMixerPal|Change_Mixer_Background", 50, run<change_mixer_background>},
    {"MenuMixerPal|Clear_Mixer_Pad", 199, run<clear_mixer_pad>},
    {"MenuMixerPal|Dirty_Brush_Mode", 723, run<switch_dirty_brush>, always.adjusted(check_dirty_brush)},
    {"MenuMixerPal|Load_Mixer_Colors", 179, run<load_mixer_colors>},
    {"MenuMixerPal|New_Color_Set_Mixer_Pad", 188, run<new_color_set_from_mixer>},
    {"MenuMixerPal|Open_Mixer_Pad", 180, run<open_mixer_pad>},
    {"MenuMixerPal|Reset_Mixer_Colors", 272, run<reset_mixer_colors>},
    {"MenuMixerPal|Save_Mixer_Colors", 287, run<save_mixer_colors_as>},
    {"MenuMixerPal|Save_Mixer_Pad", 288, run<save_mixer_pad_as>},
    {"MenuMixerPal|Use_Subtractive_Mixing", 514, run<switch_subtractive_mixing>,
     always.adjusted(check_subtractive_mixing)},
};

} // namespace

CommandRows colour_commands()
{
    return rows;
}
