#include "tavolin/base/texts/menu_texts.h"
#include "tavolin/brushes/brush_dab.h"
#include "tavolin/brushes/tracker_palette.h"
#include "tavolin/brushes/variant_menu.h"
#include "tavolin/cloning/clone_documents.h"
#include "tavolin/cloning/source_image.h"
#include "tavolin/cloning/underpainting.h"
#include "tavolin/commands/rows/rows.h"
#include "tavolin/commands/rows/tools.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/layers/layer_conversion.h"
#include "tavolin/masks/channel_dialogs.h"
#include "tavolin/materials/gradient_library.h"
#include "tavolin/materials/library_mover.h"
#include "tavolin/materials/looks.h"
#include "tavolin/materials/material_libraries.h"
#include "tavolin/materials/paper_library.h"
#include "tavolin/painting/recorded_stroke.h"
#include "tavolin/painting/saved_strokes.h"
#include "tavolin/plugins/host/plugin_commands.h"
#include "tavolin/touch/media_buttons.h"
#include "tavolin/upcalls/brush_feedback.h"

namespace
{

template <TrackerView view>
void check_tracker_view(CommandState& state)
{
    state.checked = tracker_view_mode() == view;
}

void commit_current_layer()
{
    if (canvas* const document = current_document();
        document && document->current_layer && !refuse_locked_layer(document->current_layer))
        commit_dynamic_layer(document->current_layer);
}

void adjust_tracker(CommandState& state)
{
    state.enabled = tracker_has_selection();
}

void adjust_delete_stroke(CommandState& state)
{
    state.enabled = stroke_item_is_checked();
}

void adjust_underpainting(CommandState& state)
{
    state.enabled = get_underpainting().IsPending();
}

std::wstring tracker_lock_menu_text()
{
    return general_text(tracker_selection_is_locked() ? L"Unlock Variant" : L"Lock Variant");
}

// Freely, or straight lines from click to click.
template <bool lines>
void draw_with_brush()
{
    new_tool(ToolKind::Brush);
    set_brush_line_mode(lines);
}

void adjust_repeated_plugin(CommandState& state)
{
    state.enabled &= last_plugin() != nullptr;
}

template <Medium value>
void check_medium(CommandState& state)
{
    state.checked = get_current_sketch_pad_brush_source().GetValue() == int16_t(value);
}

template <Medium value>
constexpr CommandTableRow medium(const char* key)
{
    return {key, no_number, run<take_up_medium, value>, when(kDocumentOpen).adjusted(check_medium<value>)};
}

constexpr CommandTableRow rows[] = {
    {"Toolbox|Add_Point", no_number, tool<ToolKind::AddPoint>},
    {"Toolbox|Brush", no_number, run<draw_with_brush<false>>},
    {"Toolbox|Brush_Line", no_number, run<draw_with_brush<true>>},
    {"Toolbox|Burn", no_number, run<choose_tool, ToolKind::Burn>},
    {"Toolbox|Cloner", no_number, run<choose_tool, ToolKind::Cloner>},
    {"Toolbox|Convert_Point", no_number, tool<ToolKind::ConvertPoint>},
    {"Toolbox|Crop", no_number, tool<ToolKind::Crop>},
    {"Toolbox|Divine_Proportion", no_number, tool<ToolKind::DivineProportion>},
    {"Toolbox|Dodge", no_number, run<choose_tool, ToolKind::Dodge>},
    {"Toolbox|Dropper", no_number, tool<ToolKind::Dropper>},
    {"Toolbox|Eraser", no_number, tool<ToolKind::Eraser>},
    {"Toolbox|Grabber", no_number, tool<ToolKind::Hand>},
    {"Toolbox|Lasso", no_number, tool<ToolKind::Lasso>},
    {"Toolbox|Layer_Adjuster", no_number, tool<ToolKind::LayerAdjuster>},
    {"Toolbox|Layer_Transform", no_number, tool<ToolKind::Transform>},
    {"Toolbox|Layout_Grid", no_number, tool<ToolKind::LayoutGrid>},
    {"Toolbox|Magic_Wand", no_number, tool<ToolKind::MagicWand>},
    {"Toolbox|Magnifier", no_number, tool<ToolKind::Magnifier>},
    {"Toolbox|Oval_Selection", no_number, tool<ToolKind::OvalSelection>},
    {"Toolbox|Oval_Shape", no_number, tool<ToolKind::ShapeOval>},
    {"Toolbox|Paint_Bucket", no_number, tool<ToolKind::PaintBucket>},
    {"Toolbox|Pen", no_number, tool<ToolKind::ShapePen>},
    {"Toolbox|Perspective_Grid", no_number, tool<ToolKind::PerspectiveGrid>},
    {"Toolbox|PolySel", no_number, tool<ToolKind::PolygonSelection>},
    {"Toolbox|Quick_Curve", no_number, tool<ToolKind::QuickCurve>},
    {"Toolbox|Rectangular_Selection", no_number, tool<ToolKind::RectangularSelection>},
    {"Toolbox|Rectangular_Shape", no_number, tool<ToolKind::ShapeRectangle>},
    {"Toolbox|Remove_Point", no_number, tool<ToolKind::RemovePoint>},
    {"Toolbox|Rotate_Page", no_number, tool<ToolKind::RotatePage>},
    {"Toolbox|Rubber_Stamp", no_number, run<choose_tool, ToolKind::RubberStamp>},
    {"Toolbox|Scissors", no_number, tool<ToolKind::Scissors>},
    {"Toolbox|Selection_Adjuster", no_number, tool<ToolKind::PathAdjuster>},
    {"Toolbox|Shape_Selection", no_number, tool<ToolKind::ShapeSelection>},
    {"Toolbox|Text", no_number, tool<ToolKind::Text>},

    medium<Medium::Acrylic>("Brushes|Acrylic"),
    medium<Medium::Airbrush>("Brushes|Airbrush"),
    medium<Medium::Blender>("Brushes|Blender"),
    medium<Medium::Calligraphy>("Brushes|Calligraphy"),
    medium<Medium::Chalk>("Brushes|Chalk"),
    medium<Medium::Eraser>("Brushes|Eraser"),
    medium<Medium::Marker>("Brushes|Marker"),
    medium<Medium::Oil>("Brushes|Oil"),
    medium<Medium::Pen>("Brushes|Pen"),
    medium<Medium::Pencil>("Brushes|Pencil"),
    medium<Medium::Watercolor>("Brushes|Watercolor"),

    {"MenuBrushPalette|Auto_Playback", 26, run<auto_playback, std::nullopt>, when(kCanPaint, kStrokeRecorded)},
    {"MenuBrushPalette|Load_Brush_Library", 222, run<load_library_command>},
    {"MenuBrushPalette|Playback_Stroke", 574, run<toggle_stroke_playback>,
     when(kDocumentOpen, kStrokeRecorded).checked(kStrokePlaybackOn)},
    {"MenuBrushPalette|Record_Stroke", 267, run<start_stroke_recording>, when(kCanPaint)},
    {"MenuBrushPalette|Save_Stroke", 291, run<save_stroke>, when(kStrokeRecorded)},
    {"MenuBrushPalette|Use_Stroke_Data", 597, run<toggle_use_stroke_data>, always.checked(kUsesStrokeData)},

    {"MenuTrackerPal|Clear_Selected", no_number, run<tracker_clear_selected>, always.adjusted(adjust_tracker)},
    {"MenuTrackerPal|Lock_Variant", no_number, run<tracker_lock_variant>,
     always.titled(tracker_lock_menu_text).adjusted(adjust_tracker)},
    {"MenuTrackerPal|Save_Variant", no_number, run<tracker_save_variant>, always.adjusted(adjust_tracker)},
    {"MenuTrackerPal|Stroke", no_number, run<set_tracker_view_mode, TrackerView::Strokes>,
     always.adjusted(check_tracker_view<TrackerView::Strokes>)},
    {"MenuSelectionsPal|List_Tracker", no_number, run<set_tracker_view_mode, TrackerView::List>,
     always.adjusted(check_tracker_view<TrackerView::List>)},
    {"MenuSelectionsPal|Thumbnails_Tracker", no_number, run<set_tracker_view_mode, TrackerView::Thumbnails>,
     always.adjusted(check_tracker_view<TrackerView::Thumbnails>)},

    {"MenuUnkown|BuildBrush", 37, run<rebuild_brush_dab>, when(!kDabIsUpToDate)},

    {"MenuUnknown|CommitPluginFloater", 70, run<commit_current_layer>,
     when(kCanPaint, kHasCurrentLayer, kPluginLayer, kPluginChosen)},
    {"MenuUnknown|DeleteStroke", 819, run<delete_stroke_item>, always.adjusted(adjust_delete_stroke)},
    {"MenuUnknown|FloaterLayerMaskAttr", 689, run<layer_mask_options_command>, when(!kNoLayerMask)},
    {"MenuUnknown|InvokeCurrentPlugin", 173, run<repeat_last_plugin>,
     when(kCanPaint, kPluginCanRunAgain, kPluginChosen, !kGroupSelected).adjusted(adjust_repeated_plugin)},
    {"MenuUnknown|OpenDefaultGradLibrary", 231, run<open_default_gradient_library>},
    {"MenuUnknown|OpenBrushLooksLibrary", 223, run<run_open_look_library>},
    {"MenuUnknown|OpenDefaultLooksLibrary", 230, run<open_default_look_library>},
    {"MenuUnknown|OpenDefaultNozzleLibrary", no_number, run<open_default_material_library, MaterialKind::Nozzles>},
    {"MenuUnknown|OpenDefaultPaperLibrary", no_number, run<open_default_paper_library>},
    {"MenuUnknown|OpenDefaultPatternLib", no_number, run<open_default_material_library, MaterialKind::Patterns>},
    {"MenuUnknown|OpenNozzleLibrary", no_number, run<run_open_material_library, MaterialKind::Nozzles>},
    {"MenuUnknown|Nozzle_Mover", no_number, run<run_library_mover, LibraryKind::Nozzles>},
    {"MenuUnknown|SourceImageSelect", no_number, run<select_source_image>},
    {"MenuUnknown|ToggleAutoBuildBrush", 521, run<toggle_auto_build_brush>, always.checked(kDabsFollowSettings)},
    {"MenuUnknown|UnderpaintingApply", 748, run<commit_underpainting>, always.adjusted(adjust_underpainting)},
    {"MenuUnknown|UnderpaintingQuickClone", 746, run<quick_clone_from_preferences>, when(kDocumentOpen)},
    {"MenuUnknown|UnderpaintingReset", 747, run<revert_underpainting>, always.adjusted(adjust_underpainting)},
    {"MenuUnknown|UseOpenImage", no_number, run<use_open_image>, when(kDocumentOpen)},
};

} // namespace

CommandRows tool_commands()
{
    return rows;
}
