#include "tavolin/colour/colour_readout.h"
#include "tavolin/commands/rows/rows.h"

namespace
{

constexpr CommandTableRow rows[] = {
    {"MenuColorsPal|Display_as_HSV", 558,
     run_with<display_as_hsv_command, [](const CommandRequest& request) { display_as_hsv_command(request.modifiers); }>,
     always.titled(color_display_menu_text)},
    {"MenuColorsPal|Show_Hide_Color_Info", 830},
    {"MenuColorsPal|Show_Hide_Color_TTip", 831},
    {"MenuColorsPal|Show_Hide_Color_Wheel", 829},
    {"MenuColorsPal|Small_Colors", 72, not_yet, always.checked(kCompactColours)},
    {"MenuColorsPal|Standard_Colors", 511, not_yet, always.checked(kStandardColours)},
    {"MenuColorsPal|Use_Clone_Color", 596, not_yet, always.checked(kUsesCloneColour)},

    {"MenuColorSetPal|Append_Color_Set", 721},
    {"MenuColorSetPal|Display_Name", 106, not_yet, always.checked(kColourSetNames)},
    {"MenuColorSetPal|Display_as_RGB", 528, not_yet, always.titled(color_set_display_menu_text)},
    {"MenuColorSetPal|Find_Swatch", 135},
    {"MenuColorSetPal|New_Color_Set_Image", 186, not_yet, when(kDocumentOpen)},
    {"MenuColorSetPal|New_Color_Set_Layer", 187, not_yet, when(kDocumentOpen)},
    {"MenuColorSetPal|New_Color_Set_Sel", 194, not_yet,
     when(kSelectionCanFloat, !kTransformTool).adjusted(adjust_float)},
    {"MenuColorSetPal|New_Empty_Color_Set", 214},
    {"MenuColorSetPal|Open_Color_Set", 224},
    {"MenuColorSetPal|Save_Color_Set", 292},
    {"MenuColorSetPal|Show_Grid", 53, not_yet, always.checked(kColourSetGrid)},

    {"MenuColorSize|16_x_16_Pixels", 0},
    {"MenuColorSize|24_x_24_Pixels", 1},
    {"MenuColorSize|8_x_16_Pixels", 4},
    {"MenuColorSize|8_x_8_Pixels", 3},
    {"MenuColorSize|Customize", 88},

    {"MenuColorSort|HLS", 355},
    {"MenuColorSort|LHS", 356},
    {"MenuColorSort|SHL", 358},
    {"MenuColorSort|Saved", 357},

    {"MenuMixerPal|Add_Swatch_to_Color_Set", 9},
    {"MenuMixerPal|Change_Mixer_Background", 50},
    {"MenuMixerPal|Clear_Mixer_Pad", 199},
    {"MenuMixerPal|Dirty_Brush_Mode", 723},
    {"MenuMixerPal|Load_Mixer_Colors", 179},
    {"MenuMixerPal|New_Color_Set_Mixer_Pad", 188},
    {"MenuMixerPal|Open_Mixer_Pad", 180},
    {"MenuMixerPal|Reset_Mixer_Colors", 272},
    {"MenuMixerPal|Save_Mixer_Colors", 287},
    {"MenuMixerPal|Save_Mixer_Pad", 288},
    {"MenuMixerPal|Use_Subtractive_Mixing", 514},
};

} // namespace

CommandRows colour_commands()
{
    return rows;
}
