#include "tavolin/commands/rows/rows.h"
#include "tavolin/commands/rows/tools.h"
#include "tavolin/commands/view_commands.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/marquee.h"
#include "tavolin/document/selection.h"
#include "tavolin/effects/fade.h"
#include "tavolin/layers/operation_target.h"
#include "tavolin/masks/channel_dialogs.h"
#include "tavolin/masks/generated_masks.h"
#include "tavolin/painting/path_strokes.h"
#include "tavolin/selection/clipboard.h"
#include "tavolin/selection/colour_select.h"
#include "tavolin/selection/content_selection.h"
#include "tavolin/selection/deletion.h"
#include "tavolin/selection/feathering.h"
#include "tavolin/selection/path_commands.h"
#include "tavolin/selection/path_conversion.h"
#include "tavolin/selection/selection_commands.h"
#include "tavolin/text/text_commands.h"
#include "tavolin/transforms/flipping.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/views/tools/tool_holder.h"
#include "tavolin/views/tools/transform_tool.h"

namespace
{

using Tools::TransformMode;

// There may be a text where pixels are edited, or the reverse.
void only_if_it_fits(CommandState& state)
{
    state.enabled = state.enabled && clipboard_can_be_pasted();
}

// While a text is typed, its letters are meant.
void only_with_chosen_letters(CommandState& state)
{
    state.enabled &= !text_is_edited() || edited_text_has_selection();
}

// A channel that is edited has no layer behind it.
void only_with_something_to_copy(CommandState& state)
{
    canvas* const document = current_document();
    state.enabled =
        state.enabled && (picture_has_selection(document) || get_operation_target(document, true).layer_target);
}

void only_what_can_be_copied(CommandState& state)
{
    text_is_edited() ? only_with_chosen_letters(state) : only_with_something_to_copy(state);
}

// While a channel is shown, the pixels would go unseen. Letters that are typed are seen.
void only_what_can_be_cut(CommandState& state)
{
    only_with_chosen_letters(state);
    state.enabled &= text_is_edited() || query_ui_condition(kChannelIsTarget) != 1;
}

void only_with_copied_pixels(CommandState& state)
{
    state.enabled = state.enabled && as_painted_layer(get_clipboard_contents().item);
}

constexpr CommandLook transforming =
    when(kDocumentOpen, kSelectedLayersUnlocked, unless(kChannelIsTarget), kSelectedLayersAreAlike);

void adjust_reselect(CommandState& state)
{
    state.enabled = state.enabled && can_reselect(*current_document());
}

// Corners that are drawn just now are no steps of the document yet.
void undo_command()
{
    Tools::CTool& tool = Tools::current_tool();
    if (!tool.DrawsCorners() || !tool.DeleteKey())
        undo_last(false);
}

void also_while_drawing(CommandState& state)
{
    state.enabled |= Tools::current_tool().DrawsCorners();
}

constexpr CommandTableRow rows[] = {
    {"MenuEdit|Clear", 55, run<clear_selection_contents>,
     when(!kSeveralLayers, kHasSelectionOrLayer, unless(kOneImageLayerUnselected), !kReferenceLayer,
          unless(kPluginLayer), unless(kTextLayer), unless(kShapeSelected), !kTransformTool)},
    {"MenuEdit|Copy", 80, run<copy_selection>,
     when(kHasSelectionOrLayer, !kSeveralLayers, !kTransformTool).adjusted(only_what_can_be_copied)},
    {"MenuEdit|Copy_Merged", 832, run<copy_merged>,
     when(kHasSelectionOrLayer, !kSeveralLayers, !kTransformTool).adjusted(only_with_something_to_copy)},
    {"MenuEdit|Cut", 90, run<cut_selection>,
     when(!kSeveralLayers, kHasSelectionOrLayer, unless(kOneImageLayerUnselected), !kTransformTool)
         .adjusted(only_what_can_be_cut)},
    {"MenuEdit|Fade", 131, run<fade_command>, when(kDocumentOpen, kCanUndo, kCanFade, !kTransformTool)},
    {"MenuEdit|Paste", 244, run<paste_clipboard>,
     when(kDocumentOpen, kCanPaste, !kTransformTool).adjusted(only_if_it_fits)},
    {"MenuEdit|Paste_In_New_Image", 245, run<paste_into_new_picture>,
     when(kCanPaste).adjusted(only_with_copied_pixels)},
    {"MenuEdit|Paste_In_Place", 698, run<paste_in_place>,
     when(kDocumentOpen, kCanPaste, !kTransformTool).adjusted(only_if_it_fits)},
    {"MenuEdit|Redo", 268, run<redo_last>, when(kDocumentOpen, kCanRedo, !kTransformPending).titled(redo_menu_text)},
    {"MenuEdit|Undo", 607, run<undo_command>,
     when(kDocumentOpen, kCanUndo, !kTransformPending).titled(undo_menu_text).adjusted(also_while_drawing)},

    {"MenuSelect|All", 298, run<select_all>, when(kDocumentOpen)},
    {"MenuSelect|Auto_Select", 25, run<generate_selection_command>, when(kDocumentOpen, !kTransformTool)},
    {"MenuSelect|Color_Select", 69, run<select_colour_range_command>, when(kDocumentOpen, !kTransformTool)},
    {"MenuSelect|Convert_To_Shape", 75, run<convert_paths_to_shapes>,
     when(kHasSelection, unless(kAlternateView), !kTransformTool)},
    {"MenuSelect|Feather", 133, run<feather_selection_command>, when(kHasSelection, !kTransformTool)},
    {"MenuSelect|Float", 138, run<float_selection>,
     when(kSelectionCanFloat, unless(kChannelIsTarget), !kTransformTool).adjusted(adjust_float)},
    {"MenuSelect|Invert", 169, run<invert_selection>, when(kHasSelection)},
    {"MenuSelect|Load_Selection", 183, run<load_selection_dialog>, when(kDocumentOpen, kSelectionCanLoad)},
    {"MenuSelect|None", 103, run<deselect>, when(kHasSelection)},
    {"MenuSelect|Reselect", 271, run<reselect>, when(kDocumentOpen, kSelectionCanReturn).adjusted(adjust_reselect)},
    {"MenuSelect|Save_Selection", 290, run<save_selection_dialog>, when(kDocumentOpen, kHasSelection)},
    {"MenuSelect|Select_Group_Content", 845, run<select_layer_content_command>,
     when(kSelectedLayersUnlocked, kHasCurrentLayer, kGroupSelected, !kTransformTool)},
    {"MenuSelect|Select_Layer_Content", 846, run<select_layer_content_command>,
     when(kSelectedLayersUnlocked, kHasCurrentLayer, !kGroupSelected, !kTransformTool)},
    {"MenuSelect|ShowHide_Marquee", 582, run<switch_marquee>,
     when(kDocumentOpen).titled(marquee_menu_text).even_modal()},
    {"MenuSelect|Stroke_Selection", 513, run<stroke_selection>, when(kCanPaint, kSelectionCanFloat, !kTransformTool)},
    {"MenuSelect|Transform_Selection", 74, run<transform_selection_command>, when(kHasSelection, kSelectionIsPixels)},

    {"MenuModify|Border", 31, run<modify_selection_width_command, PathWidth::Border>,
     when(kDocumentOpen, kHasSelection, kSelectionHasPath, !kTransformTool)},
    {"MenuModify|Contract", 73, run<modify_selection_width_command, PathWidth::Contract>,
     when(kDocumentOpen, kHasSelection, kSelectionHasPath, !kTransformTool)},
    {"MenuModify|Smooth", 508, run<smooth_selection_command>,
     when(kDocumentOpen, kHasSelection, kSelectionHasPath, !kTransformTool)},
    {"MenuModify|Widen", 617, run<modify_selection_width_command, PathWidth::Widen>,
     when(kDocumentOpen, kHasSelection, kSelectionHasPath, !kTransformTool)},

    {"MenuOrientation|Commit", 841, run<commit_transform>, when(kDocumentOpen, kTransformPending)},
    {"MenuOrientation|Distort", 107, run<choose_transform_mode, TransformMode::Distort>,
     when(kDocumentOpen, kSelectedLayersUnlocked, unless(kChannelIsTarget), kSelectedLayersAreAlike,
          kOnlyShapesSelected)},
    {"MenuOrientation|Flip_Horizontal", 136, run<flip_horizontal>,
     when(kDocumentOpen, kSelectedLayersUnlocked, kSelectedLayersAreAlike, !kTransformTool)},
    {"MenuOrientation|Flip_Vertical", 137, run<flip_vertical>,
     when(kDocumentOpen, kSelectedLayersUnlocked, kSelectedLayersAreAlike, !kTransformTool)},
    {"MenuOrientation|Free_Transform", 141, tool<ToolKind::Transform>,
     when(!kTransformTool, kDocumentOpen, kSelectedLayersUnlocked, unless(kChannelIsTarget), kSelectedLayersAreAlike)},
    {"MenuOrientation|Move", 848, run<choose_transform_mode, TransformMode::Move>, transforming},
    {"MenuOrientation|PersDistort", 850, run<choose_transform_mode, TransformMode::Perspective>,
     when(kDocumentOpen, kSelectedLayersUnlocked, unless(kChannelIsTarget), kSelectedLayersAreAlike,
          kOnlyShapesSelected)},
    {"MenuOrientation|ResetRef", 843, run<reset_transform_centre>, when(kDocumentOpen, kReferencePointMoved)},
    {"MenuOrientation|Rotate", 279, run<choose_transform_mode, TransformMode::Rotate>, transforming},
    {"MenuOrientation|RotateDlg", 854, run<transform_by_angle>, transforming},
    {"MenuOrientation|Scale", 295, run<choose_transform_mode, TransformMode::Scale>, transforming},
    {"MenuOrientation|ScaleDlg", 855, run<transform_by_size>, transforming},
    {"MenuOrientation|Skew", 849, run<choose_transform_mode, TransformMode::Skew>, transforming},
};

} // namespace

CommandRows edit_commands()
{
    return rows;
}
