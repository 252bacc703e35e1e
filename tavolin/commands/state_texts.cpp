#include "tavolin/commands/state_texts.h"

#include "tavolin/base/texts/filled_text.h"
#include "tavolin/base/texts/menu_texts.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/colour/colour_readout.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/canvas_grid.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/ui_conditions.h"
#include "tavolin/views/tools/tool_holder.h"

namespace
{

std::wstring choose(bool first, const wchar_t* text, const wchar_t* otherwise)
{
    return general_text(first ? text : otherwise);
}

bool holds(int16_t condition)
{
    return query_ui_condition(condition) == 1;
}

const cruiser* current_layer()
{
    const canvas* document = current_document();
    return document ? document->current_layer : nullptr;
}

// `key` begins the text, `without` stands alone when there is no step.
std::wstring step_text(const base_undo_stack_entry* step, const wchar_t* key, const wchar_t* without)
{
    const StringTable& texts = StringTable::Instance();
    if (!step)
        return texts.Lookup(L"UndoPaste", without);
    std::wstring name = step->display_name;
    if (name.empty() && texts.Contains(L"ScriptExtName", std::to_wstring(step->name_id)))
        name = texts.Lookup(L"ScriptExtName", std::to_wstring(step->name_id));
    return texts.Lookup(L"UndoPaste", key) + (name.empty() ? L"" : L" ") + name;
}

} // namespace

std::wstring undo_menu_text()
{
    canvas* const document = Tools::current_tool().DrawsCorners() ? nullptr : current_document();
    return step_text(document ? document->history.LastUndoEntry() : nullptr, L"Undo_", L"Cannot_Undo");
}

std::wstring redo_menu_text()
{
    canvas* document = current_document();
    return step_text(document ? document->history.LastRedoEntry() : nullptr, L"Redo_", L"Cannot_Redo");
}

std::wstring impasto_menu_text()
{
    return choose(holds(kImpastoShown), L"Hide Impasto", L"Show Impasto");
}

std::wstring tracing_paper_menu_text()
{
    return choose(holds(kTracingPaperShown), L"Hide Tracing Paper", L"Show Tracing Paper");
}

std::wstring rulers_menu_text()
{
    return choose(holds(kRulersShown), L"Hide Rulers", L"Show Rulers");
}

std::wstring guides_menu_text()
{
    return choose(holds(kHasGuides) && holds(kGuidesShown), L"Hide Guides", L"Show Guides");
}

std::wstring grid_menu_text()
{
    return choose(holds(kGridShown) && !perspective_grid_is_shown(), L"Hide Grid", L"Show Grid");
}

std::wstring perspective_grid_menu_text()
{
    return choose(perspective_grid_is_shown(), L"Hide Grid", L"Show Grid");
}

std::wstring divine_proportion_menu_text()
{
    const canvas* document = current_document();
    return choose(document && document->divine_proportion.shown, L"Hide Divine Proportion", L"Show Divine Proportion");
}

std::wstring layout_grid_menu_text()
{
    const canvas* document = current_document();
    return choose(document && document->layout_grid.shown, L"Hide Layout Grid", L"Show Layout Grid");
}

std::wstring show_annotations_menu_text()
{
    return choose(holds(kAnnotationsShown), L"Hide Annotations", L"Show Annotations");
}

std::wstring lock_menu_text()
{
    const cruiser* layer = current_layer();
    return choose(layer && layer->flags & cruiser_flag::locked, L"Unlock", L"Lock");
}

std::wstring layer_mask_menu_text()
{
    const cruiser* layer = current_layer();
    const bool off = layer && layer->layer_mask && !layer->layer_mask->mask_enabled;
    return choose(off, L"Enable Layer Mask", L"Disable Layer Mask");
}

std::wstring layer_indicators_menu_text()
{
    return choose(holds(kLayerIndicatorsShown), L"Hide Layer Indicators", L"Show Layer Indicators");
}

std::wstring shape_marquee_menu_text()
{
    return choose(holds(kShapeMarqueeShown), L"Hide Shape Marquee", L"Show Shape Marquee");
}

std::wstring shape_attributes_menu_text()
{
    return choose(holds(kShapeSelected), L"Set Shape Attributes...", L"Set Default Shape Attributes...");
}

std::wstring toolbox_menu_text()
{
    return choose(holds(kToolboxShown), L"Hide Toolbox", L"Show Toolbox");
}

std::wstring brush_selector_bar_menu_text()
{
    return choose(holds(kBrushSelectorShown), L"Hide Brush Selector Bar", L"Show Brush Selector Bar");
}

std::wstring property_bar_menu_text()
{
    return choose(holds(kPropertyBarShown), L"Hide Property Bar", L"Show Property Bar");
}

std::wstring palettes_menu_text()
{
    return choose(holds(kPalettesShown), L"Hide Palettes", L"Show Palettes");
}

std::wstring layers_menu_text()
{
    return choose(told_ui_state(kLayersWindowShown) == 1, L"Hide Layers", L"Show Layers");
}

std::wstring sketch_pad_menu_text()
{
    return choose(told_ui_state(kSketchPadShown) == 1, L"Hide Sketch Pad", L"Show Sketch Pad");
}

std::wstring color_set_menu_text()
{
    return choose(holds(kColourSetShown), L"Hide Color Set", L"Show Color Set");
}

std::wstring brush_creator_menu_text()
{
    return general_text(L"Show Brush Creator");
}

std::wstring palette_menu_text(int16_t visibility_id, const std::string& command)
{
    if (command.empty())
        return {};
    return filled_text(choose(holds(visibility_id), L"Hide {0}", L"Show {0}"), {lookup_menu_label(command)});
}

std::wstring color_display_menu_text()
{
    return choose(query_ui_condition(kColourDisplayMode) != int16_t(ColourReadout::HueSaturationValue),
                  L"Display as HSV", L"Display as RGB");
}

std::wstring color_set_display_menu_text()
{
    return choose(holds(kColourSetAsRgb), L"Display as RGB", L"Display as HSV");
}

std::wstring record_script_menu_text()
{
    return choose(holds(kScriptIsRecorded), L"Stop Recording Script...", L"Record Script");
}
