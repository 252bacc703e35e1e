#include "tavolin/colour/paper_colour.h"
#include "tavolin/colour/profile_commands.h"
#include "tavolin/colour/profile_settings.h"
#include "tavolin/commands/rows/rows.h"
#include "tavolin/commands/size_forms.h"
#include "tavolin/commands/view_commands.h"
#include "tavolin/document/canvas_grid.h"
#include "tavolin/document/guide_changes.h"
#include "tavolin/effects/mosaic/mosaic_dialog.h"
#include "tavolin/effects/mosaic/tesselation.h"
#include "tavolin/effects/surface/surface_lighting.h"
#include "tavolin/io/movies/movie_commands.h"
#include "tavolin/io/movies/movie_navigation.h"
#include "tavolin/layers/annotations.h"
#include "tavolin/layers/wet/impasto.h"
#include "tavolin/transforms/flipping.h"
#include "tavolin/transforms/rotation.h"
#include "tavolin/upcalls/grid_dialog.h"
#include "tavolin/views/annotate_dialog.h"
#include "tavolin/views/guides.h"
#include "tavolin/views/rulers.h"

namespace
{

constexpr CommandTableRow rows[] = {
    {"MenuCanvas|180", no_number, run<rotate_canvas, 180>, when(kDocumentOpen, !kTransformTool)},
    {"MenuCanvas|90_CCW", no_number, run<rotate_canvas, 90>, when(kDocumentOpen, !kTransformTool)},
    {"MenuCanvas|90_CW", no_number, run<rotate_canvas, -90>, when(kDocumentOpen, !kTransformTool)},
    {"MenuCanvas|Arbitrary", no_number, run<rotate_canvas_dialog>, when(kDocumentOpen, !kTransformTool)},
    {"MenuCanvas|CM_AssignProfile", no_number, run<assign_profile_dialog>, when(kDocumentOpen)},
    {"MenuCanvas|CM_ColorProofingSettings", no_number, run<color_proofing_dialog>},
    {"MenuCanvas|CM_ColorProofingToggle", no_number, run<toggle_color_proofing>,
     when(kDocumentOpen).adjusted(adjust_proofing).even_modal()},
    {"MenuCanvas|CM_ConvertProfile", no_number, run<convert_to_profile_dialog>,
     when(kDocumentOpen, unless(kDocumentIsMovie))},
    {"MenuCanvas|Canvas_Size", 45, run<ask_canvas_size>,
     when(kDocumentOpen, unless(kDocumentIsMovie), !kHasCurrentLayer, !kTransformTool)},
    {"MenuCanvas|Clear_Impasto", 57, run<clear_impasto>, when(kDocumentOpen, kHasDepth)},
    {"MenuCanvas|Color_Management", no_number, run<color_management_settings_dialog>},
    {"MenuCanvas|Flip_Canvas_Horizontal", no_number, run<flip_canvas_horizontal>, when(kDocumentOpen, !kTransformTool)},
    {"MenuCanvas|Flip_Canvas_Vertical", no_number, run<flip_canvas_vertical>, when(kDocumentOpen, !kTransformTool)},
    {"MenuCanvas|Flip_Horizontal", no_number, run<flip_horizontal>, when(kDocumentOpen, !kTransformTool)},
    {"MenuCanvas|Flip_Vertical", no_number, run<flip_vertical>, when(kDocumentOpen, !kTransformTool)},
    {"MenuCanvas|Make_Mosaic", 189, run<make_mosaic_dialog>, when(kDocumentOpen, !kHasCurrentLayer)},
    {"MenuCanvas|Make_Tesselation", 195, run<make_tesselation>, when(kCanPaint, !kHasCurrentLayer)},
    {"MenuCanvas|Resize", 273, run<ask_image_size>, when(kDocumentOpen, unless(kDocumentIsMovie), !kTransformTool)},
    {"MenuCanvas|Rotate_180", no_number, run<rotate_canvas, 180>, when(kDocumentOpen, !kTransformTool)},
    {"MenuCanvas|Rotate_90_Left", no_number, run<rotate_canvas, 90>, when(kDocumentOpen, !kTransformTool)},
    {"MenuCanvas|Rotate_90_Right", no_number, run<rotate_canvas, -90>, when(kDocumentOpen, !kTransformTool)},
    {"MenuCanvas|Rotate_Arbitrary", no_number, run<rotate_canvas_dialog>, when(kDocumentOpen, !kTransformTool)},
    {"MenuCanvas|Set_Paper_Color", 447, run<set_paper_color_command>, when(kDocumentOpen)},
    {"MenuCanvas|Surface_Lighting", 160, run<surface_lighting_dialog>, when(kDocumentOpen, !kTransformTool)},
    {"MenuCanvas|Tracing_Paper", 601, run<switch_tracing_paper>, always.adjusted(adjust_tracing_paper)},

    {"MenuRulers|Ruler_Options", 280, run<ruler_units_dialog>, when(kDocumentOpen)},
    {"MenuRulers|Show_Rulers", 578, run<toggle_rulers>, when(kDocumentOpen).titled(rulers_menu_text).even_modal()},
    {"MenuRulers|Snap_to_Ruler_Ticks", 588, run<toggle_snap_to_ruler_ticks>, when(kHasRulers).checked(kSnapsToRulers)},

    {"MenuGuides|Show_Guides", 557, run<toggle_guides>, when(kHasGuides).titled(guides_menu_text).even_modal()},
    {"MenuGuides|Snap_to_Guides", 587, run<toggle_snap_to_guides>, when(kHasGuides).checked(kSnapsToGuides)},

    {"MenuGrid|Grid_Options", 149, run<edit_canvas_grid>, when(kDocumentOpen)},
    {"MenuGrid|Show_Grid", 556, run<toggle_grid>, when(kDocumentOpen).titled(grid_menu_text).even_modal()},
    {"MenuGrid|Snap_to_Grid", 586, run<toggle_snap_to_grid>, when(kGridShown).checked(kSnapsToGrid)},

    {"MenuPerspGrid|Show_Grid", 627, run<toggle_perspective_grid>,
     when(kDocumentOpen).titled(perspective_grid_menu_text).even_modal()},

    {"MenuCompositionLayouts|SHDivProp", 742, run<toggle_divine_proportion>,
     when(kDocumentOpen).titled(divine_proportion_menu_text).even_modal()},
    {"MenuCompositionLayouts|SHLayout_Grid", 743, run<toggle_layout_grid>,
     when(kDocumentOpen).titled(layout_grid_menu_text).even_modal()},

    {"MenuAnnotations|Annotate", 16, run<run_annotate_dialog>, when(kDocumentOpen)},
    {"MenuAnnotations|Show_Annotations", 519, run<toggle_show_annotations>,
     when(kDocumentOpen).titled(show_annotations_menu_text)},

    {"MenuMovie|Add_Frames", 6, run<add_movie_frames>, when(kDocumentOpen, kDocumentIsMovie)},
    {"MenuMovie|Apply_Script_To_Movie", 21, run<apply_script_to_movie>, when(kDocumentOpen, kDocumentIsMovie)},
    {"MenuMovie|Apply_Stroke_To_Movie", 17, run<apply_stroke_to_movie>,
     when(kDocumentOpen, kDocumentIsMovie, kStrokeRecorded)},
    {"MenuMovie|Clear_New_Frames", 527, run<toggle_clear_new_frames>,
     when(kDocumentOpen, kDocumentIsMovie).checked(kClearsNewFrames)},
    {"MenuMovie|Delete_Frames", 99, run<delete_movie_frames>, when(kDocumentOpen, kDocumentIsMovie)},
    {"MenuMovie|Erase_Frames", 127, run<erase_movie_frames>, when(kDocumentOpen, kDocumentIsMovie)},
    {"MenuMovie|Go_To_Frame", 146, run<movie_go_to_frame_dialog>, when(kDocumentOpen, kDocumentIsMovie)},
    {"MenuMovie|Insert_Movie", 166, run<insert_movie>, when(kDocumentOpen, kDocumentIsMovie)},
    {"MenuMovie|Set_Grain_Position", 410, run<set_movie_grain_position>, when(kDocumentOpen, kDocumentIsMovie)},
    {"MenuMovie|Set_Movie_Clone_Source", 428, run<set_movie_clone_source>, when(kDocumentOpen, kDocumentIsMovie)},
};

} // namespace

CommandRows canvas_commands()
{
    return rows;
}
