#include "tavolin/commands/rows/rows.h"
#include "tavolin/document/layers.h"
#include "tavolin/interface/thumb_list_settings.h"
#include "tavolin/layers/drop_shadow.h"
#include "tavolin/layers/dynamic_layers.h"
#include "tavolin/layers/layer_attributes.h"
#include "tavolin/layers/layer_conversion.h"
#include "tavolin/layers/layer_dropping.h"
#include "tavolin/layers/layer_flattening.h"
#include "tavolin/layers/layer_moves.h"
#include "tavolin/layers/layer_order.h"
#include "tavolin/layers/layer_removal.h"
#include "tavolin/layers/new_layers.h"
#include "tavolin/layers/wet/liquid_ink_layer.h"
#include "tavolin/layers/wet/water_color_commands.h"
#include "tavolin/masks/channel_commands.h"
#include "tavolin/masks/channel_dialogs.h"
#include "tavolin/masks/generated_masks.h"
#include "tavolin/masks/layer_mask_commands.h"
#include "tavolin/masks/mask_commands.h"
#include "tavolin/painting/digital_wet_commands.h"
#include "tavolin/plugins/host/plugin_commands.h"
#include "tavolin/selection/colour_select.h"
#include "tavolin/selection/feathering.h"
#include "tavolin/shapes/point_commands.h"
#include "tavolin/shapes/shape_attributes.h"
#include "tavolin/shapes/shape_blends.h"
#include "tavolin/shapes/shape_conversion.h"
#include "tavolin/shapes/shape_duplicates.h"
#include "tavolin/text/text_conversion.h"
#include "tavolin/transforms/alignment.h"
#include "tavolin/upcalls/selections.h"
#include "tavolin/views/document_overlays.h"

namespace
{

template <ThumbnailSetting setting>
void check_layer_thumbnails(CommandState& state)
{
    state.checked = layer_thumbnail_setting() == setting;
}

template <ThumbnailSetting setting>
void check_channel_thumbnails(CommandState& state)
{
    state.checked = channel_thumbnail_setting() == setting;
}

template <LayerStep step>
void adjust_order(CommandState& state)
{
    canvas* const document = current_document();
    state.enabled = state.enabled && can_move_layer(*document->current_layer, step);
}

constexpr CommandTableRow rows[] = {
    {"MenuLayers|Apply_Layer_Mask", 687, run<apply_layer_mask>, when(!kNoLayerMask)},
    {"MenuLayers|Collapse", 66, run<collapse_layers>,
     when(kSelectedLayersUnlocked, kHasCurrentLayer, kCanCollapse, kLayersCanCollapse)},
    {"MenuLayers|Convert_Text_to_Shapes", 76, run<convert_text_to_shapes>,
     when(kDocumentOpen, kCanPaint, !kSeveralLayers, kTextLayer, unless(kTextHasEffect))},
    {"MenuLayers|Convert_To_Default_Layer", 77, run<convert_current_layer>,
     when(kDocumentOpen, kCanPaint, !kSeveralLayers, kNotPlainLayer)},
    {"MenuLayers|Create_LM_From_Transp", 685, run<create_layer_mask_from_transparency>, when(!kNoMaskFromTransparency)},
    {"MenuLayers|Create_Layer_Mask", 684, run<create_layer_mask>, when(!kNoLayerMaskPossible)},
    {"MenuLayers|Delete_Layer", 98, run<delete_selected_layers>,
     when(kSelectedLayersUnlocked, kHasCurrentLayer, kSelectedGroupsClosed)},
    {"MenuLayers|Delete_Layer_Mask", 688, run<delete_layer_mask>, when(!kNoLayerMask)},
    {"MenuLayers|Deselect", 104, run<deselect_all_layers>, when(kHasCurrentLayer, !kTransformTool)},
    {"MenuLayers|Diffuse_Digital_WC", 719, run<diffuse_digital_wet>, when(kDocumentOpen, kPaintIsWet)},
    {"MenuLayers|Drop", 113, run<drop_and_record>,
     when(kSelectedLayersUnlocked, kHasCurrentLayer, kSelectedGroupsClosed, !kTransformTool)},
    {"MenuLayers|Drop_All", 114, run<drop_all_command>,
     when(kDocumentOpen, kAllLayersUnlocked, kHasLayers, !kTransformTool)},
    {"MenuLayers|Drop_and_Select", 115, run<drop_and_select_command>,
     when(kSelectedLayersUnlocked, kHasCurrentLayer, kSelectedGroupsClosed, !kTransformTool)},
    {"MenuLayers|Dry_Digital_Watercolor", 117, run<dry_digital_wet_now>, when(kDocumentOpen, kPaintIsWet)},
    {"MenuLayers|Dry_Watercolor_Layer", 118, run<dry_water_color_layer>,
     when(kDocumentOpen, kCanPaint, !kSeveralLayers, kWatercolourLayer)},
    {"MenuLayers|Duplicate_Layer", 119, run<duplicate_selected_layers>, when(kHasCurrentLayer, !kTransformTool)},
    {"MenuLayers|Enable_Layer_Mask", 686, run<toggle_layer_mask_enabled>,
     when(!kNoLayerMask).titled(layer_mask_menu_text)},
    {"MenuLayers|Group", 151, run<group_layers_command>,
     when(kSelectedLayersUnlocked, !kLayerInsideLayer, kHasCurrentLayer, kSelectedGroupsClosed, !kTransformTool)},
    {"MenuLayers|Large_Thumbnail_Layer", 693, run<set_layer_thumbnail_setting, ThumbnailSetting::Large>,
     always.adjusted(check_layer_thumbnails<ThumbnailSetting::Large>)},
    {"MenuLayers|Large_Thumbnail_Mask", 697, run<set_channel_thumbnail_setting, ThumbnailSetting::Large>,
     always.adjusted(check_channel_thumbnails<ThumbnailSetting::Large>)},
    {"MenuLayers|Layer_Attributes", 140, run<layer_attributes_command>,
     when(kCanPaint, !kSeveralLayers, kHasCurrentLayer)},
    {"MenuLayers|Lift_Canvas_To_WC_Layer", 178, run<lift_canvas_to_water_color_layer>, when(kDocumentOpen)},
    {"MenuLayers|Load_Layer_Mask", no_number, run<load_layer_mask_as_selection>, when(!kNoLayerMask)},
    {"MenuLayers|Lock", 555, run<toggle_layer_lock>, when(kHasCurrentLayer).titled(lock_menu_text)},
    {"MenuLayers|Medium_Thumbnail_Layer", 692, run<set_layer_thumbnail_setting, ThumbnailSetting::Medium>,
     always.adjusted(check_layer_thumbnails<ThumbnailSetting::Medium>)},
    {"MenuLayers|Medium_Thumbnail_Mask", 696, run<set_channel_thumbnail_setting, ThumbnailSetting::Medium>,
     always.adjusted(check_channel_thumbnails<ThumbnailSetting::Medium>)},
    {"MenuLayers|Move_Down_One_Layer", 204, run<move_current_layer, LayerStep::DownOne>,
     when(kSelectedLayersUnlocked, kHasCurrentLayer).adjusted(adjust_order<LayerStep::DownOne>)},
    {"MenuLayers|Move_Up_One_Layer", 205, run<move_current_layer, LayerStep::UpOne>,
     when(kSelectedLayersUnlocked, kHasCurrentLayer).adjusted(adjust_order<LayerStep::UpOne>)},
    {"MenuLayers|Move_to_Bottom", 206, run<move_current_layer, LayerStep::ToBottom>,
     when(kSelectedLayersUnlocked, kHasCurrentLayer).adjusted(adjust_order<LayerStep::ToBottom>)},
    {"MenuLayers|Move_to_Top", 207, run<move_current_layer, LayerStep::ToTop>,
     when(kSelectedLayersUnlocked, kHasCurrentLayer).adjusted(adjust_order<LayerStep::ToTop>)},
    {"MenuLayers|New_Layer", 216, run<new_layer_command, false, true, clear_pixel>, when(kDocumentOpen)},
    {"MenuLayers|New_Liquid_Ink_Layer", 217, run<new_liquid_ink_layer, true>, when(kDocumentOpen)},
    {"MenuLayers|New_Watercolor_Layer", 616, run<create_water_color_layer, true>, when(kDocumentOpen)},
    {"MenuLayers|No_Thumbnail_Layer", 690, run<set_layer_thumbnail_setting, ThumbnailSetting::None>,
     always.adjusted(check_layer_thumbnails<ThumbnailSetting::None>)},
    {"MenuLayers|No_Thumbnail_Mask", 694, run<set_channel_thumbnail_setting, ThumbnailSetting::None>,
     always.adjusted(check_channel_thumbnails<ThumbnailSetting::None>)},
    {"MenuLayers|Options", 256, run<layer_options_command>, when(kDocumentOpen, kHasCurrentLayer, kLayerHasOptions)},
    {"MenuLayers|Revert_to_Original", 277, run<revert_to_original>,
     when(kDocumentOpen, kHasCurrentLayer, kPluginLayer, kPluginLayerHasOriginal, kPluginChosen)},
    {"MenuLayers|ShowHide_Layer_Indicators", 539, run<toggle_layer_indicators>,
     when(kHasCurrentLayer).titled(layer_indicators_menu_text)},
    {"MenuLayers|Small_Thumbnail_Layer", 691, run<set_layer_thumbnail_setting, ThumbnailSetting::Small>,
     always.adjusted(check_layer_thumbnails<ThumbnailSetting::Small>)},
    {"MenuLayers|Small_Thumbnail_Mask", 695, run<set_channel_thumbnail_setting, ThumbnailSetting::Small>,
     always.adjusted(check_channel_thumbnails<ThumbnailSetting::Small>)},
    {"MenuLayers|Ungroup", 609, run<ungroup_layers_command>,
     when(kSelectedLayersUnlocked, kHasCurrentLayer, kGroupSelected, kSelectedGroupsClosed)},
    {"MenuLayers|Wet_Entire_WC_Layer", 615, run<wet_entire_water_color_layer>,
     when(kDocumentOpen, kCanPaint, !kSeveralLayers, kWatercolourLayer)},

    {"MenuMasksPal|Channel_Attributes", 196, run<edit_current_channel_attributes>,
     when(kDocumentOpen, kHasChannels, kChannelIsTarget, unless(kTransparencyIsTarget), unless(kLayerMaskIsTarget))},
    {"MenuMasksPal|Clear", 58, run<clear_current_mask>, when(kDocumentOpen, kChannelIsTarget)},
    {"MenuMasksPal|Delete", 100, run<delete_current_channel>,
     when(kDocumentOpen, kChannelIsTarget, unless(kTransparencyIsTarget))},
    {"MenuMasksPal|Duplicate", 120, run<copy_mask_dialog>, when(kDocumentOpen, kChannelIsTarget)},
    {"MenuMasksPal|Feather", 132, run<feather_channel_command>, when(kDocumentOpen, kChannelIsTarget)},
    {"MenuMasksPal|Invert", 168, run<invert_current_mask>, when(kDocumentOpen, kChannelIsTarget)},
    {"MenuMasksPal|New", 219, run<new_alpha_channel>, when(kDocumentOpen)},
    {"MenuMasksPal|New_From", 24, run<generate_mask_command>,
     when(kCanPaint, !kSeveralLayers, unless(kGroupSelected), unless(kLayerMaskIsTarget), !kTransformTool)},
    {"MenuMasksPal|New_From_Color_Range", 67, run<mask_colour_range_command>,
     when(kCanPaint, !kSeveralLayers, unless(kGroupSelected), unless(kLayerMaskIsTarget), !kTransformTool)},

    {"MenuShapes|Average_Points", 28, run<average_points_command>, when(surely(kSeveralPoints)).even_modal()},
    {"MenuShapes|Blend", 29, run<blend_command>, when(surely(kShapesCanBlend)).even_modal()},
    {"MenuShapes|Convert_To_Layer", 78, run<convert_selected_layers>,
     when(kDocumentOpen, kSelectedLayersUnlocked, kShapeSelected, kOnlyShapesSelected)},
    {"MenuShapes|Convert_To_Selection", 79, run<convert_shapes_to_selection>, when(kClosedShapeSelected).even_modal()},
    {"MenuShapes|Duplicate", 121, run<duplicate_shapes>, when(kDocumentOpen, kShapeSelected, kOnlyShapesSelected)},
    {"MenuShapes|Join_Endpoints", 176, run<join_selected_points>, when(kTwoOpenEnds)},
    {"MenuShapes|Make_Compound", 184, run<make_compound_path>, when(surely(kTwoClosedShapes)).even_modal()},
    {"MenuShapes|Release_Compound", 269, run<release_compound_path>, when(surely(kCompoundShape)).even_modal()},
    {"MenuShapes|Set_Duplicate_Transform", no_command_number, run<duplicate_transform_command>},
    {"MenuShapes|Set_Shape_Attributes", 463, run<shape_attributes_command>, always.titled(shape_attributes_menu_text)},
    {"MenuShapes|Show_Shape_Marquee", 584, run<toggle_shape_marquee>,
     when(kDocumentOpen, kShapeSelected).titled(shape_marquee_menu_text)},

    {"MenuObjects|Align", 14, effect<align_command>, when(kSeveralLayers)},
    {"MenuObjects|Create_Drop_Shadow", 85, effect<drop_shadow_command>,
     when(kCanPaint, kHasCurrentLayer, !kSeveralLayers, !kLayerInsideLayer, !kLayerHasFloaters, !kTextLayer,
          !kTransformTool)},
};

} // namespace

CommandRows layer_commands()
{
    return rows;
}
