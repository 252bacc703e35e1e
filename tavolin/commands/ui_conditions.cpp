#include "tavolin/upcalls/ui_conditions.h"
#include "bristlon/host/brush_kinds.h"

#include "bristlon/host/channel.h"
#include "bristlon/wet/digital_wet.h"
#include "tavolin/base/content/features.h"
#include "tavolin/brushes/brush_dab.h"
#include "tavolin/brushes/control_sections.h"
#include "tavolin/brushes/controls_palette.h"
#include "tavolin/brushes/library_changes.h"
#include "tavolin/brushes/methods.h"
#include "tavolin/brushes/plugin_brushes.h"
#include "tavolin/brushes/variant_swap.h"
#include "tavolin/colour/colour_readout.h"
#include "tavolin/colour/colour_set.h"
#include "tavolin/colour/colours_form.h"
#include "tavolin/commands/selected_layers.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/canvas_grid.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/picture_queries.h"
#include "tavolin/document/plugin_layer.h"
#include "tavolin/document/selection.h"
#include "tavolin/document/shape.h"
#include "tavolin/effects/fade.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/io/movies/movie.h"
#include "tavolin/layers/annotations.h"
#include "tavolin/layers/dynamic_layers.h"
#include "tavolin/layers/layer_options.h"
#include "tavolin/layers/layer_rows.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/materials/weave_library.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/painting/recorded_stroke.h"
#include "tavolin/palettes/info_palette.h"
#include "tavolin/palettes/palette_table.h"
#include "tavolin/plugins/host/plugin_commands.h"
#include "tavolin/plugins/plugin_registry.h"
#include "tavolin/selection/clipboard.h"
#include "tavolin/shapes/point_commands.h"
#include "tavolin/shapes/shape_blends.h"
#include "tavolin/sketchbook/sketchbook.h"
#include "tavolin/text/text_clipboard.h"
#include "tavolin/text/text_conversion.h"
#include "tavolin/text/text_marks.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/selections.h"
#include "tavolin/views/document_overlays.h"
#include "tavolin/views/edit_area.h"

#include <algorithm>
#include <iterator>
#include <optional>

// Each function answers one group of questions, or nothing for others. What no document, layer or brush tells is what
// its owner told last with `set_ui_state`.

namespace
{

constexpr int16_t No = 0, Yes = 1, NotApplicable = 2;
using Answered = std::optional<int16_t>;

constexpr int cloning_category = 5;

bool all_layers_unlocked(canvas& document)
{
    bool unlocked = true;
    for_each_layer_and_group_in(document, [&](cruiser& item) { unlocked &= !(item.flags & cruiser_flag::locked); });
    return unlocked;
}

bool paint_is_wet(const canvas& document, const cruiser* current)
{
    const auto* painted = current && current->type == CruiserType::Image ? static_cast<const picture*>(current)
                                                                         : static_cast<const picture*>(&document);
    return painted->digital_wet && !painted->digital_wet->AllDry();
}

Answered ask_document(int16_t condition, canvas* document)
{
    switch (condition) {
    case kDocumentOpen:
        return document != nullptr;
    case kCanPaint:
        return document && !paint_target_locked();
    case kDocumentModified:
        return document && (document->modified || told_ui_state(kTransformPending) == 1);
    case kDocumentIsPattern:
        return document && document->wrap_on;
    case kDocumentHasFile:
        return document && (document->from_file || Drafton::is_sketchbook_page(document));
    case kImpastoShown:
        return document && document->impasto_display;
    case kTracingPaperShown:
        return document && tracing_paper_shown(document);
    case kMarqueeShown:
        return document && document->marquee_shown;
    case kHasRulers:
        return document != nullptr;
    case kSnapsToRulers:
        return document && document->ruler.snap;
    case kLayerIndicatorsShown:
        return layer_indicators_shown();
    case kShapeMarqueeShown:
        return shape_marquee_shown();
    case kRulersShown:
        return document && document->ruler.shown;
    case kHasGuides:
        return document && !document->guides.IsEmpty();
    case kSnapsToGuides:
        return document && document->guides.snap;
    case kGuidesShown:
        return document && document->guides.shown;
    case kGridShown:
    case kPerspectiveGridShown:
        return document && grid_is_shown();
    case kSnapsToGrid:
        return document && snaps_to_grid();
    case kAnnotationsShown:
        return document ? Answered(annotations_shown()) : Answered();
    default:
        return {};
    }
}

Answered ask_document_contents(int16_t condition, canvas& document)
{
    const cruiser* const current = document.current_layer;
    switch (condition) {
    case kDocumentIsMovie:
        return document.frame_of != nullptr;
    case kClearsNewFrames:
        return document.frame_of ? int16_t(document.frame_of->clear_new_frames) : NotApplicable;
    case kHasChannels:
        return !list_is_empty(&document.mask_channels);
    case kHasLayers:
        return !list_is_empty(&document.members);
    case kWatercolourLayer:
        return current && current->type == CruiserType::WaterColor;
    case kPaintIsWet:
        return paint_is_wet(document, current);
    case kHasDepth:
        return database_ref_is_valid(document.depth_plane);
    case kTracingPaperOn:
        return tracing_paper_shown(&document);
    case kCanUndo:
        return !document.history.undo.empty();
    case kCanRedo:
        return !document.history.redo.empty();
    case kCanFade:
        return document.history.undo.empty() ? NotApplicable : int16_t(can_fade());
    case kDefinesPattern:
        return document.wrap_on;
    case kTextLayer:
        return current && current->type == CruiserType::Text;
    case kTextHasEffect: {
        const text_cruiser* const text = current_text_layer(&document);
        return text && text_is_blurred(*text->text);
    }
    case kNotPlainLayer:
        return current &&
               (current->type != CruiserType::Image || is_reference_layer(*static_cast<const layer*>(current)));
    case kSelectionIsPixels:
        return !any_selection_path_marked(&document);
    case kSelectionHasPath:
        return (document.selection_active || document.selection_from_paths) && any_selection_path_marked(&document);
    case kSelectionCanReturn:
        return selection_can_return(document);
    default:
        return {};
    }
}

Answered ask_channel(int16_t condition, const canvas* document)
{
    if (condition != kChannelIsTarget && condition != kTransparencyIsTarget && condition != kLayerMaskIsTarget)
        return {};
    const channel_item* item = document ? document->current_channel_item : nullptr;
    if (!item)
        return NotApplicable;
    if (condition == kChannelIsTarget)
        return item->kind != ChannelKind::Composite;
    return item->kind == (condition == kLayerMaskIsTarget ? ChannelKind::LayerMask : ChannelKind::LayerTransparency);
}

Answered ask_layer_mask(int16_t condition, const cruiser* current)
{
    const bool masked = current && current->layer_mask;
    switch (condition) {
    case kNoLayerMaskPossible:
        return !current || masked || current->type == CruiserType::Group || current->type == CruiserType::PlugIn;
    case kNoMaskFromTransparency:
        return !current || masked || current->type != CruiserType::Image;
    case kNoLayerMask:
        return !masked;
    case kHasLayerMask:
        return masked ? Yes : NotApplicable;
    default:
        return {};
    }
}

// About the current layer; there is one.
Answered ask_current_layer(int16_t condition, const cruiser& current)
{
    const bool is_plugin = current.type == CruiserType::PlugIn;
    const bool is_image = current.type == CruiserType::Image;
    const auto* plugin = is_plugin ? static_cast<const cruiser_plugin*>(&current) : nullptr;
    switch (condition) {
    case kLayerInsideLayer:
        return is_image && floats_on(current);
    case kLayerHasFloaters:
        return is_image && !list_is_empty(&static_cast<const cruiser_group&>(current).members);
    case kHasCurrentLayer:
        return Yes;
    case kLayerCanExpand:
        return !plugin || !(plugin->plugin_flags & plugin_layer_flag::fixed_size);
    case kReferenceLayer:
        return is_image && is_reference_layer(static_cast<const layer&>(current));
    case kPluginLayer:
        return is_plugin;
    case kPluginLayerHasOriginal:
        return plugin ? int16_t((plugin->plugin_flags & plugin_layer_flag::holds_image_layer) != 0) : NotApplicable;
    case kLayerHasOptions:
        return current.type == CruiserType::LiquidInk || current.type == CruiserType::Shape ||
               (plugin && plugin_with_options(*plugin));
    default:
        return {};
    }
}

Answered ask_selected_layers(int16_t condition, canvas& document, bool layer_is_current, bool has_selection)
{
    const SelectedLayers selected = layer_is_current ? selected_layers_of(document) : SelectedLayers();
    const auto with_layer = [&](bool answer) { return layer_is_current ? int16_t(answer) : NotApplicable; };
    switch (condition) {
    case kSelectedLayersUnlocked:
        return with_layer(selected.none_locked);
    case kAllLayersUnlocked:
        return layer_is_current ? int16_t(all_layers_unlocked(document)) : NotApplicable;
    case kSeveralLayers:
        return layer_is_current && selected.Several();
    case kSelectionCanFloat:
        return has_selection && (!layer_is_current || selected.OneImageLayer());
    case kOneImageLayerUnselected:
        return with_layer(!has_selection && selected.OneImageLayer());
    case kGroupSelected:
        return with_layer(selected.groups > 0);
    case kSelectedLayersAreAlike:
        return with_layer(selected.only_shapes || selected.only_images || selected.only_plugins);
    case kShapeSelected:
        return selected.has_shape;
    case kOnlyShapesSelected:
        if (!layer_is_current || selected.OneImageLayer() ||
            (!selected.shapes && !selected.groups && selected.has_plugin))
            return NotApplicable;
        return (selected.shapes || selected.groups) && selected.only_shapes;
    case kClosedShapeSelected:
        return selected.closed_shapes > 0;
    case kTwoClosedShapes:
        return selected.total == 2 && selected.shapes == 2 && selected.closed_shapes == 2;
    case kCompoundShape:
        return selected.total == 1 && selected.compound_shapes == 1;
    case kSeveralPoints:
        return can_average_points(document);
    case kTwoOpenEnds:
        return can_join_points(document);
    case kShapesCanBlend:
        return can_blend_shapes(document);
    case kCanCollapse:
        return std::ranges::none_of(selected_layer_rows(document),
                                    [](const cruiser* row) { return holds_water_color(*row); });
    case kSelectedGroupsClosed:
        return with_layer(!selected.has_open_group);
    case kLayersCanCollapse:
        return selected.total > 1 ||
               (selected.total == 1 && document.current_layer && document.current_layer->type == CruiserType::Group);
    default:
        return {};
    }
}

Answered ask_selection(int16_t condition, const canvas* document, bool has_selection, bool is_rectangle,
                       bool layer_is_current)
{
    const auto with_selection = [&](bool answer) { return has_selection ? int16_t(answer) : NotApplicable; };
    switch (condition) {
    case kHasSelection:
        return has_selection;
    case kSelectionIsRectangle:
        return with_selection(is_rectangle);
    case kSelectionIsIrregular:
        return with_selection(!is_rectangle);
    case kHasSelectionOrLayer:
        return has_selection || layer_is_current;
    case kSelectionCanLoad: {
        if (!document)
            return NotApplicable;
        const cruiser* current = layer_is_current ? document->current_layer : nullptr;
        return !list_is_empty(&document->mask_channels) ||
               (current && (current->layer_mask || current->type == CruiserType::Image ||
                            current->type == CruiserType::WaterColor || current->type == CruiserType::LiquidInk));
    }
    default:
        return {};
    }
}

Answered ask_brush(int16_t condition)
{
    const RecordedStroke& stroke = recorded_stroke();
    switch (condition) {
    case kDabIsUpToDate:
        return !brush_dab_is_stale();
    case kDabsFollowSettings:
        return builds_dabs_automatically();
    case kRakeStroke:
        return painted_stroke(current_variant()) == StrokeType::Rake;
    case kBrushClones:
        return current_method_category() == cloning_category || current_variant().clone_sample;
    case kStaticBristles:
        return current_variant().dab_type == DabType::StaticBristle;
    case kBrushPluginHasOptions:
        return brush_plugin_has_options();
    case kDynamicBrush:
        return !is_classic_dab(current_variant().dab_type);
    case kStrokeRecorded:
        return stroke.IsReady();
    case kStrokePlaybackOn:
        return stroke.playback_mode;
    case kUsesStrokeData:
        return stroke.use_stroke_data;
    case kUsesCloneColour:
        return brush_in_hand().clone_sample;
    default:
        return {};
    }
}

// The plug-in that was chosen last. A layer has its own, whether that is there or not.
Answered ask_plugins(int16_t condition, const cruiser* current, bool has_selection)
{
    const Plugin* const plugin = last_plugin();
    switch (condition) {
    case kPluginCanRunAgain:
        return plugin && plugin->Can(kChangesLayer) ? int16_t(current || has_selection) : NotApplicable;
    case kPluginChosen:
        if (!feature_enabled("Plugins"))
            return NotApplicable;
        return plugin || (current && current->type == CruiserType::PlugIn);
    default:
        return {};
    }
}

Answered ask_palettes(int16_t condition)
{
    for (const PaletteDescription& palette : palette_table())
        if (palette.ui_state == condition)
            return is_palette_shown(palette.id);
    return {};
}

Answered ask_program(int16_t condition)
{
    switch (condition) {
    case kAlways:
    case 12:
    case 98:
        return Yes;
    case kNever:
    case 13:
    case 14:
    case 15:
        return No;
    case kColourSetShown:
        return is_palette_shown(PaletteId::ColourSet);
    case kColourSetLocked:
        return color_set().locked;
    case kColourSetGrid:
        return color_set().GridShown();
    case kColourSetNames:
        return color_set().NamesShown();
    case kWeaveLoaded:
        return weave_is_loaded();
    case kInfoActualValues:
    case kInfoPercentages:
    case kInfoHexadecimal:
        return int16_t(info_rgb_mode()) == condition - kInfoActualValues;
    case kInfoShowsCanvas:
        return info_preview_mode() == InfoPreview::Canvas;
    case kInfoShowsPage:
        return info_preview_mode() == InfoPreview::Page;
    case kPalettesShown:
        return !palettes_are_hidden();
    case kFullScreen:
        return get_current_edit_area() && full_screen_is_active();
    case kAlternateView:
        return get_current_edit_area() ? int16_t(brush_creator_pad_is_current()) : NotApplicable;
    case kCanPaste:
        return get_clipboard_contents().item || (!feature_enabled("Drafton-UI") && scrap_has_text());
    case kColourInfoShown:
        return color_info_is_shown();
    case kStandardColours:
        return colours_form() != ColoursForm::WithoutNumbers;
    case kCompactColours:
        return colours_form() == ColoursForm::WithoutNumbers;
    case kColourDisplayMode:
        return int16_t(color_readout_mode());
    case kColourSetAsRgb:
        return color_readout_mode() == ColourReadout::HueSaturationValue;
    case kVariantCanGo:
        return current_variant_can_go();
    case kTransformTool:
        return current_tool_kind() == ToolKind::Transform;
    case kDropSelects:
        return drops_select();
    default:
        return {};
    }
}

// About a document that is not there.
int16_t answer_without_document(int16_t condition)
{
    constexpr int16_t not_applicable[] = {kSelectedLayersUnlocked,
                                          kAllLayersUnlocked,
                                          kDocumentIsMovie,
                                          kSelectionHasPath,
                                          kSelectionCanReturn,
                                          kHasChannels,
                                          kOneImageLayerUnselected,
                                          kHasLayers,
                                          kGroupSelected,
                                          kSelectedLayersAreAlike,
                                          kPluginLayer,
                                          kTextLayer,
                                          kNotPlainLayer,
                                          kPluginLayerHasOriginal,
                                          kLayerHasOptions,
                                          kShapeSelected,
                                          kOnlyShapesSelected,
                                          kSeveralPoints,
                                          kShapesCanBlend,
                                          kTwoClosedShapes,
                                          kCompoundShape,
                                          kWatercolourLayer,
                                          kPaintIsWet,
                                          kHasDepth,
                                          kTracingPaperOn,
                                          kAnnotationsShown,
                                          kCanUndo,
                                          kCanFade,
                                          kCanRedo,
                                          kDefinesPattern,
                                          kTextHasEffect,
                                          kCanCollapse,
                                          kSelectionIsPixels,
                                          kSelectedGroupsClosed,
                                          kLayersCanCollapse};
    constexpr int16_t no[] = {kSeveralLayers,   kSelectionCanFloat, kLayerInsideLayer,   kLayerHasFloaters,
                              kHasCurrentLayer, kLayerCanExpand,    kReferenceLayer,     kClosedShapeSelected,
                              kTwoOpenEnds,     kTransformPending,  kReferencePointMoved};
    if (std::ranges::find(not_applicable, condition) != std::end(not_applicable))
        return NotApplicable;
    return std::ranges::find(no, condition) != std::end(no) ? No : told_ui_state(condition);
}

int16_t answer_without_layer(int16_t condition)
{
    constexpr int16_t not_applicable[] = {kPluginLayer, kPluginLayerHasOriginal, kLayerHasOptions};
    constexpr int16_t no[] = {kLayerInsideLayer, kLayerHasFloaters, kHasCurrentLayer, kLayerCanExpand, kReferenceLayer};
    if (std::ranges::find(not_applicable, condition) != std::end(not_applicable))
        return NotApplicable;
    return std::ranges::find(no, condition) != std::end(no) ? No : told_ui_state(condition);
}

int16_t answer(int16_t condition)
{
    if (std::ranges::find(brush_control_sections(), BrushSection(condition), &ControlSection::section) !=
        brush_control_sections().end())
        return is_brush_section_shown(condition);
    if (const Answered known = ask_palettes(condition))
        return *known;
    if (const Answered known = ask_program(condition))
        return *known;
    if (const Answered known = ask_brush(condition))
        return *known;
    canvas* const document = current_document();
    if (const Answered known = ask_document(condition, document))
        return *known;
    if (const Answered known = ask_channel(condition, document))
        return *known;
    const bool layer_is_current = document && has_current_layer(document);
    if (const Answered known = ask_layer_mask(condition, layer_is_current ? document->current_layer : nullptr))
        return *known;
    bool is_rectangle = false;
    const bool has_selection = document && picture_has_selection(document, &is_rectangle);
    if (const Answered known =
            ask_plugins(condition, layer_is_current ? document->current_layer : nullptr, has_selection))
        return *known;
    if (const Answered known = ask_selection(condition, document, has_selection, is_rectangle, layer_is_current))
        return *known;
    if (!document)
        return answer_without_document(condition);
    if (const Answered known = ask_document_contents(condition, *document))
        return *known;
    if (const Answered known = ask_selected_layers(condition, *document, layer_is_current, has_selection))
        return *known;
    if (!layer_is_current)
        return answer_without_layer(condition);
    const Answered known = ask_current_layer(condition, *document->current_layer);
    return known ? *known : told_ui_state(condition);
}

} // namespace

int16_t query_ui_condition(int16_t condition)
{
    return answer(condition);
}
