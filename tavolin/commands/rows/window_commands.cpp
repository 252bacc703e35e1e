#include "tavolin/base/binding/source_registry.h"
#include "tavolin/brushes/controls_palette.h"
#include "tavolin/brushes/creator/brush_creator.h"
#include "tavolin/colour/colours_form.h"
#include "tavolin/commands/document_menus.h"
#include "tavolin/commands/palette_switches.h"
#include "tavolin/commands/rows/rows.h"
#include "tavolin/document/canvas.h"
#include "tavolin/framework/palettes/drawer.h"
#include "tavolin/palettes/palette_layouts.h"
#include "tavolin/palettes/palettes.h"
#include "tavolin/sketchbook/sketchbook.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/views/view_zoom.h"

namespace
{

void adjust_layout_deletion(CommandState& state)
{
    state.enabled = has_palette_layouts();
}

// A round palette, which a layout describes.
DataBinding::TypedDataSource<bool>* color_disc_shown()
{
    return DataBinding::find_source<bool>("color-disc-visible");
}

void toggle_color_disc()
{
    if (auto* const shown = color_disc_shown())
        shown->SetValue(!shown->GetValue());
}

void adjust_color_disc(CommandState& state)
{
    const auto* const shown = color_disc_shown();
    state.checked = shown && shown->GetValue();
}

// The page of a sketchbook is followed by the next one, other documents by each other.
template <bool backwards>
void select_next_canvas()
{
    if (Drafton::is_sketchbook_page(current_document()))
        Drafton::get_sketchbook().StepPage(!backwards);
    else
        select_next_document(backwards);
}

void adjust_change_of_canvas(CommandState& state)
{
    state.enabled &= open_documents().size() > 1 || Drafton::is_sketchbook_page(current_document());
}

template <int16_t section>
constexpr CommandAction brush_section = run<switch_brush_section, section>;

constexpr CommandTableRow rows[] = {
    {"MenuWindow|Default_Layout", no_number, run<show_usual_palettes>},
    {"MenuWindow|Delete_Layout", no_number, run<delete_palette_layout>, always.adjusted(adjust_layout_deletion)},
    {"MenuWindow|Hide_Palettes", 572, run<switch_all_palettes>, always.titled(palettes_menu_text)},
    {"MenuWindow|Next_Canvas", no_number, run<select_next_canvas<false>>,
     when(kDocumentOpen).adjusted(adjust_change_of_canvas)},
    {"MenuWindow|Previous_Canvas", no_number, run<select_next_canvas<true>>,
     when(kDocumentOpen).adjusted(adjust_change_of_canvas)},
    {"MenuWindow|SHDivProp", 740, run<switch_palette, PaletteId::DivineProportion>, always.palette(166)},
    {"MenuWindow|SHLayout_Grid", 741, run<switch_palette, PaletteId::LayoutGrid>, always.palette(167)},
    {"MenuWindow|S_H_Color_Variability", 656, brush_section<147>, always.palette(147)},
    {"MenuWindow|S_H_Digital_Watercolor", no_number, brush_section<145>, always.palette(145)},
    {"MenuWindow|S_H_Selection_Portfolio", 667, run<switch_palette, PaletteId::Selections>, always.palette(159)},
    {"MenuWindow|Save_Layout", no_number, run<save_palette_layout>},
    {"MenuWindow|Screen_Mode_Toggle", 580, run<toggle_screen_mode>,
     when(kDocumentOpen).checked(kFullScreen).even_modal()},
    {"MenuWindow|SetCurrentImage", no_number,
     run<[](const CommandRequest& request) { choose_document_item(request.menu_id, request.item); }>},
    {"MenuWindow|ShowHide_Airbrush", no_number, brush_section<142>, always.palette(142)},
    {"MenuWindow|ShowHide_Angle", no_number, brush_section<133>, always.palette(133)},
    {"MenuWindow|ShowHide_Artists'_Oils", no_number, brush_section<146>, always.palette(146)},
    {"MenuWindow|ShowHide_Auto-Painting", 749, run<switch_palette, PaletteId::AutoPainting>, always.palette(165)},
    {"MenuWindow|ShowHide_Bristle", no_number, brush_section<134>, always.palette(134)},
    {"MenuWindow|ShowHide_Brush_Creator", 650, run<show_brush_creator>, always.titled(brush_creator_menu_text)},
    {"MenuWindow|ShowHide_Brush_Selector", 525, run<switch_palette, PaletteId::BrushSelector>,
     always.checked(kBrushSelectorShown)},
    {"MenuWindow|ShowHide_Channels", 660, run<switch_palette, PaletteId::Channels>, always.palette(151)},
    {"MenuWindow|ShowHide_Cloning", no_number, brush_section<139>, always.palette(139)},
    {"MenuWindow|ShowHide_Color_Expression", 657, brush_section<148>, always.palette(148)},
    {"MenuWindow|ShowHide_Color_Info", 655, run<switch_color_info>, always.palette(129)},
    {"MenuWindow|ShowHide_Colors", 652, run<switch_palette, PaletteId::Colors>, always.palette(126)},
    {"MenuWindow|ShowHide_Fibrelux", 658, brush_section<149>, always.palette(149)},
    {"MenuWindow|ShowHide_General", no_number, brush_section<130>, always.palette(130)},
    {"MenuWindow|ShowHide_Gradients", 663, run<switch_palette, PaletteId::Gradients>, always.palette(155)},
    {"MenuWindow|ShowHide_HardMedia", no_number, brush_section<169>, always.palette(169)},
    {"MenuWindow|ShowHide_Image_Hose", no_number, brush_section<141>, always.palette(141)},
    {"MenuWindow|ShowHide_Image_Portfolio", 666, run<switch_palette, PaletteId::Images>, always.palette(158)},
    {"MenuWindow|ShowHide_Impasto", no_number, brush_section<140>, always.palette(140)},
    {"MenuWindow|ShowHide_Info", 661, run<switch_palette, PaletteId::Info>, always.palette(152)},
    {"MenuWindow|ShowHide_Layers", 659, run<switch_palette, PaletteId::Layers>, always.adjusted(adjust_layers_palette)},
    {"MenuWindow|ShowHide_Liquid_Ink", no_number, brush_section<144>, always.palette(144)},
    {"MenuWindow|ShowHide_Mixer", 653, run<switch_palette, PaletteId::Mixer>, always.palette(127)},
    {"MenuWindow|ShowHide_Mouse", no_number, brush_section<138>, always.palette(138)},
    {"MenuWindow|ShowHide_Papers", 662, run<switch_palette, PaletteId::Papers>, always.palette(154)},
    {"MenuWindow|ShowHide_Patterns", 664, run<switch_palette, PaletteId::Patterns>, always.palette(156)},
    {"MenuWindow|ShowHide_Property_Bar", 532, run<switch_palette, PaletteId::PropertyBar>,
     always.checked(kPropertyBarShown)},
    {"MenuWindow|ShowHide_Rake", no_number, brush_section<136>, always.palette(136)},
    {"MenuWindow|ShowHide_Random", no_number, brush_section<137>, always.palette(137)},
    {"MenuWindow|ShowHide_Restoration", no_number, run<switch_palette, PaletteId::Restoration>, always.palette(163)},
    {"MenuWindow|ShowHide_Scripts", 669, run<switch_palette, PaletteId::Scripts>, always.palette(161)},
    {"MenuWindow|ShowHide_Size", no_number, brush_section<131>, always.palette(131)},
    {"MenuWindow|ShowHide_Sketch_Pad", no_number, run<switch_palette, PaletteId::SketchPad>,
     always.titled(sketch_pad_menu_text)},
    {"MenuWindow|ShowHide_Spacing", no_number, brush_section<132>, always.palette(132)},
    {"MenuWindow|ShowHide_Swatches", 654, run<switch_palette, PaletteId::ColourSet>, always.palette(128)},
    {"MenuWindow|ShowHide_Text", 668, run<switch_palette, PaletteId::Text>, always.palette(160)},
    {"MenuWindow|ShowHide_Toolbox", 592, run<switch_palette, PaletteId::Toolbox>, always.checked(kToolboxShown)},
    {"MenuWindow|ShowHide_Tracker", 651, run<switch_palette, PaletteId::Tracker>, always.palette(153)},
    {"MenuWindow|ShowHide_Underpainting", 739, run<switch_palette, PaletteId::Underpainting>, always.palette(162)},
    {"MenuWindow|ShowHide_Water", no_number, brush_section<143>, always.palette(143)},
    {"MenuWindow|ShowHide_Weaves", 665, run<switch_palette, PaletteId::Weaves>, always.palette(157)},
    {"MenuWindow|ShowHide_Well", no_number, brush_section<135>, always.palette(135)},
    {"MenuWindow|Toggle_Brush_Drawer", 744, run<toggle_brush_drawer>, always},
    {"MenuWindow|Toggle_Color_Disc", no_number, run<toggle_color_disc>, always.adjusted(adjust_color_disc)},
    {"MenuWindow|Zoom_In", 621, run<zoom_current_view, true>, when(kDocumentOpen)},
    {"MenuWindow|Zoom_Out", 622, run<zoom_current_view, false>, when(kDocumentOpen)},
    {"MenuWindow|Zoom_To_Fit", 623, run<zoom_current_view_to_fit>, when(kDocumentOpen)},
};

} // namespace

CommandRows window_commands()
{
    return rows;
}
