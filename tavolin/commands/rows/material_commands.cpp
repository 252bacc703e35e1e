#include "tavolin/commands/rows/rows.h"
#include "tavolin/effects/express_in_image.h"
#include "tavolin/effects/fractal_pattern.h"
#include "tavolin/materials/current_pattern.h"
#include "tavolin/materials/gradient_editor.h"
#include "tavolin/materials/gradient_library.h"
#include "tavolin/materials/image_portfolio.h"
#include "tavolin/materials/library_mover.h"
#include "tavolin/materials/material_libraries.h"
#include "tavolin/materials/new_papers.h"
#include "tavolin/materials/paper_library.h"
#include "tavolin/materials/paper_script.h"
#include "tavolin/materials/path_library.h"
#include "tavolin/materials/pattern_capture.h"
#include "tavolin/materials/portfolio_palette.h"
#include "tavolin/materials/selections_palette.h"
#include "tavolin/materials/weave_library.h"
#include "tavolin/palettes/info_palette.h"
#include "tavolin/scripts/script_list.h"
#include "tavolin/scripts/script_manager.h"
#include "tavolin/scripts/script_transport.h"

namespace
{

template <bool (*are_thumbnails)(), bool wanted>
void check_view(CommandState& state)
{
    state.checked = are_thumbnails() == wanted;
}

constexpr CommandTableRow rows[] = {
    {"MenuPapersPal|Capture_Paper", 49, run<capture_paper_command>,
     when(kDocumentOpen, kHasSelection, kSelectionIsRectangle, !kTransformTool)},
    {"MenuPapersPal|Invert_Paper", no_number, run<invert_paper_command>},
    {"MenuPapersPal|Make_Paper", no_number, run<make_paper>},
    {"MenuPapersPal|Paper_Mover", no_number, run<run_library_mover, LibraryKind::Papers>},

    {"MenuPatternPal|Add_Image_To_Library", 7, run<add_document_to_patterns_command>, when(kDocumentIsPattern)},
    {"MenuPatternPal|Capture_Pattern", 48, run<run_capture_pattern>, when(kDocumentOpen)},
    {"MenuPatternPal|Check_Out_Pattern", 52, run<check_out_pattern_document>, when(unless(kAlternateView))},
    {"MenuPatternPal|Define_Pattern", 96, run<run_toggle_pattern>, when(kDocumentOpen).checked(kDefinesPattern)},
    {"MenuPatternPal|Make_Fractal_Pattern", 185, run<make_fractal_pattern_command>, when(unless(kAlternateView))},
    {"MenuPatternPal|Pattern_Mover", no_number, run<run_library_mover, LibraryKind::Patterns>},

    {"MenuGradientsPal|Capture_Gradient", 47, run<capture_gradient_command>,
     when(kDocumentOpen, kHasSelection, kSelectionIsRectangle, !kTransformTool)},
    {"MenuGradientsPal|Edit_Gradient", 123, run<edit_gradation>},
    {"MenuGradientsPal|Express_in_Image", 129, run<express_in_image_command>,
     when(kCanPaint, !kSeveralLayers, unless(kGroupSelected), unless(kLayerMaskIsTarget), !kTransformTool)},
    {"MenuGradientsPal|Gradient_Mover", 148, run<run_library_mover, LibraryKind::Gradients>},
    {"MenuGradientsPal|Open_Grad_Library", 226, run<open_gradient_library_dialog>},
    {"MenuGradientsPal|Open_Images_Library", no_number, run<run_open_image_portfolio>},
    {"MenuGradientsPal|Open_Paper_Library", no_number, run<run_open_paper_library>},
    {"MenuGradientsPal|Open_Pattern_Lib", no_number, run<run_open_material_library, MaterialKind::Patterns>},
    {"MenuGradientsPal|Open_Selections_Lib", 709, run<open_path_library_command>},
    {"MenuGradientsPal|Save_Gradient", 286, run<save_gradation_as>},

    {"MenuWeavePal|Open_Weave_Library", no_number, run<run_open_weave_library>},
    {"MenuWeavePal|Save_Weave", 294, run<save_weave_command>, when(kWeaveLoaded)},
    {"MenuWeavePal|Weave_Mover", no_number, run<run_library_mover, LibraryKind::Weaves>},

    {"MenuSelectionsPal|Image_Mover", no_number, run<run_library_mover, LibraryKind::Portfolio>},
    {"MenuSelectionsPal|List_Image", no_number, run<show_images_as_thumbnails, false>,
     always.adjusted(check_view<images_are_thumbnails, false>)},
    {"MenuSelectionsPal|List_Selection", 646, run<show_paths_as_thumbnails, false>,
     always.adjusted(check_view<paths_are_thumbnails, false>)},
    {"MenuSelectionsPal|Selection_Mover", 247, run<run_library_mover, LibraryKind::Selections>},
    {"MenuSelectionsPal|Thumbnails_Image", no_number, run<show_images_as_thumbnails, true>,
     always.adjusted(check_view<images_are_thumbnails, true>)},
    {"MenuSelectionsPal|Thumbnails_Sel", 647, run<show_paths_as_thumbnails, true>,
     always.adjusted(check_view<paths_are_thumbnails, true>)},

    {"MenuScriptsPal|Clear", 60, run<script_list_clear>, when(kScriptPartSelected)},
    {"MenuScriptsPal|Close_Script", 65, run<script_list_close>, when(kScriptOpen)},
    {"MenuScriptsPal|Copy", 81, run<script_list_copy>, when(kScriptPartSelected)},
    {"MenuScriptsPal|Cut", 91, run<script_list_cut>, when(kScriptPartSelected)},
    {"MenuScriptsPal|Deselect", 105, run<script_list_deselect_command>, when(kScriptPartSelected)},
    {"MenuScriptsPal|Open_Script", 237, run<script_list_open>, when(!kScriptOpen)},
    {"MenuScriptsPal|Paste", 246, run<script_list_paste>, when(kScriptClipboardFilled)},
    {"MenuScriptsPal|Play_by_Key", no_number, run<play_script_by_key>},
    {"MenuScriptsPal|Play_Script", no_number, run<play_script_from_manager>},
    {"MenuScriptsPal|Record_Script", 266, run<press_record_button>, always.titled(record_script_menu_text)},
    {"MenuScriptsPal|Script_Options", no_number, run<set_playback_options>},
    {"MenuScriptsPal|Script_Mover", no_number, run<run_library_mover, LibraryKind::Scripts>},
    {"MenuScriptsPal|Select_All", 300, run<script_list_select_all>, when(kScriptOpen)},

    {"MenuInfoPal|Canvas_Preview", 699, run<set_info_preview_mode, InfoPreview::Canvas>,
     always.checked(kInfoShowsCanvas)},
    {"MenuInfoPal|Page_Layout_Preview", 700, run<set_info_preview_mode, InfoPreview::Page>,
     always.checked(kInfoShowsPage)},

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
