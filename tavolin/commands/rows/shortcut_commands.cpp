#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/brushes/brush_steps.h"
#include "tavolin/cloning/clone_documents.h"
#include "tavolin/colour/colour_set_commands.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/commands/rows/rows.h"
#include "tavolin/commands/view_commands.h"
#include "tavolin/document/canvas_grid.h"
#include "tavolin/effects/vintrel/vintrel_commands.h"
#include "tavolin/io/movies/movie.h"
#include "tavolin/io/movies/movie_commands.h"
#include "tavolin/io/movies/movie_exchange.h"
#include "tavolin/io/movies/movie_navigation.h"
#include "tavolin/layers/layer_order.h"
#include "tavolin/layers/layer_removal.h"
#include "tavolin/layers/wet/impasto.h"
#include "tavolin/materials/library_mover.h"
#include "tavolin/materials/looks.h"
#include "tavolin/materials/nozzle.h"
#include "tavolin/scripts/pause_commands.h"
#include "tavolin/selection/deletion.h"
#include "tavolin/selection/selection_moves.h"
#include "tavolin/shapes/point_selection.h"
#include "tavolin/transforms/placing.h"
#include "tavolin/transforms/reference_layers.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/views/tools/tool_holder.h"
#include "tavolin/views/tools/transform_tool.h"

namespace
{

template <int dh, int dv>
constexpr CommandAction arrow_key = run<[](const CommandRequest& request) { move_selection(request, dh, dv); }>;

// Points of shapes while a shape tool is current, else frames of a movie.
template <PointStep point, auto go_to_frame>
constexpr CommandAction frame_or_point = run<[] {
    if (current_movie() && !is_shape_tool(current_tool_kind()))
        go_to_frame();
    else
        step_point_of_tool(point);
}>;

void adjust_frame_or_point(CommandState& state)
{
    state.enabled &= is_shape_tool(current_tool_kind()) ? one_point_is_selected() : current_movie() != nullptr;
}

void adjust_previous_frame_or_point(CommandState& state)
{
    adjust_frame_or_point(state);
    state.enabled &= is_shape_tool(current_tool_kind()) || (current_movie() && current_movie()->current_frame > 0);
}

void adjust_change_of_document(CommandState& state)
{
    state.enabled = open_documents().size() > 1;
}

void make_nozzle_command()
{
    if (make_nozzle_from_layers())
        set_current_picture(open_documents().back()); // the nozzle, to be saved or added to a library
    else
        message_box_by_key("No Nozzle");
}

// Digits and the like are for the brush in hand: nobody would see that they change another one.
template <auto function, auto argument>
void with_brush()
{
    if (Tools::current_tool().UsesBrush())
        function(argument);
}

constexpr CommandLook at_frame_or_point = when(kDocumentOpen).adjusted(adjust_frame_or_point);

constexpr CommandTableRow rows[] = {
    {"MenuOther|Add_Color_to_Color_Set", 5, run<add_current_color_to_set>, when(!kColourSetLocked)},
    {"MenuOther|Add_Nozzle_To_Library", 8, run<add_document_to_nozzles_command>, when(kDocumentOpen)},
    {"MenuOther|CancelTransformation", 842, run<cancel_transform>, when(kDocumentOpen, kTransformPending)},
    {"MenuOther|Check_Out_Nozzle", no_number, run<check_out_nozzle_document>},
    {"MenuOther|Clone_Forwarding", no_number, run<clone_forwarding_command>, when(kDocumentOpen)},
    {"MenuOther|Close_All_Windows", no_number, run<close_all_documents, true>, when(kDocumentOpen)},
    {"MenuOther|CreateReference", no_number, run<free_transform_current_layer>,
     when(kCanPaint, !kSeveralLayers, kHasCurrentLayer, unless(kGroupSelected), !kReferenceLayer, unless(kPluginLayer),
          unless(kTextLayer), unless(kShapeSelected))},
    {"MenuOther|Decrease_Brush_Grain", no_number, run<with_brush<step_brush_grain, -1>>},
    {"MenuOther|Decrease_Brush_Opacity", no_number, run<with_brush<step_brush_opacity, -1>>},
    {"MenuOther|Decrease_Brush_Size", no_number, run<step_brush_size, -1>},
    {"MenuOther|Decrease_Brush_Size_By10", no_number, run<change_brush_size, -10>},
    {"MenuOther|Delete_Layer", no_number, run<delete_selected_layers>, when(kHasCurrentLayer)},
    {"MenuOther|Delete_SelectionNode", no_number, run<delete_selection>, when(kDocumentOpen)},
    {"MenuOther|First_FrameNode", no_number, frame_or_point<PointStep::First, movie_first_frame>, at_frame_or_point},
    {"MenuOther|Edit_Look", 787, run<edit_look_command>, when(kHasLook)},
    {"MenuOther|Export_Look", 785, run<export_look_command>, when(kHasLook)},
    {"MenuOther|Float_Copy", no_number, run<float_selection_copy>,
     when(kSelectionCanFloat, unless(kChannelIsTarget), !kTransformTool).adjusted(adjust_float)},
    {"MenuOther|Import_Look", 786, run<import_look_command>, when(kDocumentOpen)},
    {"MenuOther|Increase_Brush_Grain", no_number, run<with_brush<step_brush_grain, 1>>},
    {"MenuOther|Increase_Brush_Opacity", no_number, run<with_brush<step_brush_opacity, 1>>},
    {"MenuOther|Increase_Brush_Size", no_number, run<step_brush_size, 1>},
    {"MenuOther|Increase_Brush_Size_By10", no_number, run<change_brush_size, 10>},
    {"MenuOther|Insert_Script_Delay", no_number, run<record_script_delay, 1>, when(kScriptIsRecorded)},
    {"MenuOther|Last_FrameNode", no_number, frame_or_point<PointStep::Last, movie_last_frame>, at_frame_or_point},
    {"MenuOther|Look_Mover", 34, run<run_library_mover, LibraryKind::Looks>},
    {"MenuOther|Make_Nozzle_From_Group", 190, run<make_nozzle_command>,
     when(kDocumentOpen, kHasLayers, kGroupSelected)},
    {"MenuOther|Make_Nozzle_From_Movie", 191, run<make_nozzle_from_movie>, when(kDocumentOpen, kDocumentIsMovie)},
    {"MenuOther|Move_Selection_Down", no_number, arrow_key<0, 10>, when(kDocumentOpen)},
    {"MenuOther|Move_Selection_Left", no_number, arrow_key<-10, 0>, when(kDocumentOpen)},
    {"MenuOther|Move_Selection_Right", no_number, arrow_key<10, 0>, when(kDocumentOpen)},
    {"MenuOther|Move_Selection_Up", no_number, arrow_key<0, -10>, when(kDocumentOpen)},
    {"MenuOther|Next_Document", no_number, run<select_next_document, false>,
     always.adjusted(adjust_change_of_document)},
    {"MenuOther|Next_FrameNode", no_number, frame_or_point<PointStep::Next, [] { movie_next_frame(true); }>,
     at_frame_or_point},
    {"MenuOther|Nudge_Selection_Down", no_number, arrow_key<0, 1>, when(kDocumentOpen)},
    {"MenuOther|Nudge_Selection_Left", no_number, arrow_key<-1, 0>, when(kDocumentOpen)},
    {"MenuOther|Nudge_Selection_Right", no_number, arrow_key<1, 0>, when(kDocumentOpen)},
    {"MenuOther|Nudge_Selection_Up", no_number, arrow_key<0, -1>, when(kDocumentOpen)},
    {"MenuOther|Play_Movie", no_number, run<movie_play>, when(kDocumentOpen, kDocumentIsMovie)},
    {"MenuOther|Previous_Document", no_number, run<select_next_document, true>,
     always.adjusted(adjust_change_of_document)},
    {"MenuOther|Previous_FrameNode", no_number, frame_or_point<PointStep::Previous, movie_previous_frame>,
     when(kDocumentOpen).adjusted(adjust_previous_frame_or_point)},
    {"MenuOther|Save_Look", 218, run<save_look_command>, when(kDocumentOpen)},
    {"MenuOther|Select_All_Layers", 299, run<select_all_layers>, when(kDocumentOpen, kHasLayers, !kTransformTool)},
    {"MenuOther|SetRefTrans", 485, run<set_transform_dialog>, when(kDocumentOpen, kReferenceLayer)},
    {"MenuOther|Set_Opacity_to_10%", no_number, run<with_brush<choose_brush_opacity, 10>>},
    {"MenuOther|Set_Opacity_to_100%", no_number, run<with_brush<choose_brush_opacity, 100>>},
    {"MenuOther|Set_Opacity_to_20%", no_number, run<with_brush<choose_brush_opacity, 20>>},
    {"MenuOther|Set_Opacity_to_30%", no_number, run<with_brush<choose_brush_opacity, 30>>},
    {"MenuOther|Set_Opacity_to_40%", no_number, run<with_brush<choose_brush_opacity, 40>>},
    {"MenuOther|Set_Opacity_to_50%", no_number, run<with_brush<choose_brush_opacity, 50>>},
    {"MenuOther|Set_Opacity_to_60%", no_number, run<with_brush<choose_brush_opacity, 60>>},
    {"MenuOther|Set_Opacity_to_70%", no_number, run<with_brush<choose_brush_opacity, 70>>},
    {"MenuOther|Set_Opacity_to_80%", no_number, run<with_brush<choose_brush_opacity, 80>>},
    {"MenuOther|Set_Opacity_to_90%", no_number, run<with_brush<choose_brush_opacity, 90>>},
    {"MenuOther|Snap_To_Grid", no_number, run<toggle_snap_to_grid>, when(kGridShown)},
    {"MenuOther|Swap_colors", 516, run<swap_colors>},
    {"MenuOther|Toggle_Impasto", 559, run<toggle_impasto_display>, when(kDocumentOpen).titled(impasto_menu_text)},
    {"MenuOther|Toggle_Tracing_Paper", 593, run<switch_tracing_paper>,
     always.titled(tracing_paper_menu_text).adjusted(adjust_tracing_paper_switch).even_modal()},
    {"MenuOther|TransformDuplicate", 847, run<transform_copy>,
     when(kDocumentOpen, kSelectedLayersUnlocked, unless(kChannelIsTarget), kSelectedLayersAreAlike, !kTransformTool)},
    {"MenuOther|Vintrel", no_number, run<vintrel_command>, when(kDocumentOpen)},
    {"MenuOther|Vintrel_Movie", no_number, run<vintrel_movie_command>, when(kDocumentOpen, kDocumentIsMovie)},
};

} // namespace

CommandRows shortcut_commands()
{
    return rows;
}
