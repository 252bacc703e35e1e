#include "tavolin/commands/rows/rows.h"
#include "tavolin/interface/info_palette.h"
#include "tavolin/materials/material_libraries.h"
#include "tavolin/materials/paper_library.h"
#include "tavolin/materials/paper_script.h"
#include "tavolin/materials/path_library.h"
#include "tavolin/materials/selections_palette.h"
#include "tavolin/materials/weave_library.h"

namespace
{

constexpr CommandTableRow rows[] = {
    {"MenuPapersPal|Capture_Paper", 49, not_yet,
     when(kDocumentOpen, kHasSelection, kSelectionIsRectangle, !kTransformTool)},
    {"MenuPapersPal|Invert_Paper", no_number, run<invert_paper_command>},
    {"MenuPapersPal|Make_Paper"},
    {"MenuPapersPal|Paper_Mover"},

    {"MenuPatternPal|Add_Image_To_Library", 7, not_yet, when(kDocumentIsPattern)},
    {"MenuPatternPal|Capture_Pattern", 48, not_yet, when(kDocumentOpen)},
    {"MenuPatternPal|Check_Out_Pattern", 52, not_yet, when(!kAlternateView)},
    {"MenuPatternPal|Define_Pattern", 96, not_yet, when(kDocumentOpen)},
    {"MenuPatternPal|Make_Fractal_Pattern", 185, not_yet, when(!kAlternateView)},

    {"MenuGradientsPal|Capture_Gradient", 47, not_yet,
     when(kDocumentOpen, kHasSelection, kSelectionIsRectangle, !kTransformTool)},
    {"MenuGradientsPal|Edit_Gradient", 123},
    {"MenuGradientsPal|Express_in_Image", 129, not_yet,
     when(kCanPaint, !kSeveralLayers, unless(kGroupSelected), unless(kLayerMaskIsTarget), !kTransformTool)},
    {"MenuGradientsPal|Gradient_Mover", 148},
    {"MenuGradientsPal|Open_Grad_Library", 226},
    {"MenuGradientsPal|Open_Images_Library"},
    {"MenuGradientsPal|Open_Paper_Library", no_number, run<run_open_paper_library>},
    {"MenuGradientsPal|Open_Pattern_Lib", no_number, run<open_other_library, MaterialKind::Patterns>},
    {"MenuGradientsPal|Open_Selections_Lib", 709, run<open_path_library_command>},
    {"MenuGradientsPal|Save_Gradient", 286},

    {"MenuWeavePal|Save_Weave", 294, run<save_weave_command>, when(kWeaveLoaded)},

    {"MenuSelectionsPal|List_Image"},
    {"MenuSelectionsPal|List_Selection", 646, run<show_paths_as_thumbnails, false>},
    {"MenuSelectionsPal|Selection_Mover", 247},
    {"MenuSelectionsPal|Thumbnails_Image"},
    {"MenuSelectionsPal|Thumbnails_Sel", 647, run<show_paths_as_thumbnails, true>},

    {"MenuScriptsPal|Clear", 60, not_yet, when(kScriptPartSelected)},
    {"MenuScriptsPal|Close_Script", 65, not_yet, when(kScriptOpen)},
    {"MenuScriptsPal|Copy", 81, not_yet, when(kScriptPartSelected)},
    {"MenuScriptsPal|Cut", 91, not_yet, when(kScriptPartSelected)},
    {"MenuScriptsPal|Deselect", 105, not_yet, when(kScriptPartSelected)},
    {"MenuScriptsPal|Open_Script", 237, not_yet, when(!kScriptOpen)},
    {"MenuScriptsPal|Paste", 246, not_yet, when(kScriptClipboardFilled)},
    {"MenuScriptsPal|Record_Script", 266, not_yet, always.titled(record_script_menu_text)},
    {"MenuScriptsPal|Select_All", 300, not_yet, when(kScriptOpen)},

    {"MenuInfoPal|Canvas_Preview", 699, not_yet, always.checked(kInfoShowsCanvas)},
    {"MenuInfoPal|Page_Layout_Preview", 700, not_yet, always.checked(kInfoShowsPage)},

    {"MenuInfoRGB|Actual_Values", 670, run<set_info_rgb_mode, InfoRgbMode::ActualValues>,
     always.checked(kInfoActualValues)},
    {"MenuInfoRGB|Hexadecimal", 672, run<set_info_rgb_mode, InfoRgbMode::Hexadecimal>,
     always.checked(kInfoHexadecimal)},
    {"MenuInfoRGB|Percentage", 671, run<set_info_rgb_mode, InfoRgbMode::Percentages>, always.checked(kInfoPercentages)},
};

} // namespace

CommandRows material_commands()
{
    return rows;
}
