#include "platform/toolbox/events.h"
#include "tavolin/document/modified.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/palettes/layer_pictures.h"
#include "tavolin/views/document_input.h"

#include "tavolin/base/binding/source_registry.h"
#include "tavolin/cloning/auto_painting_palette.h"
#include "tavolin/cloning/underpainting_palette.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/selection.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/framework/data/merge_mode.h"
#include "tavolin/interface/objects.h"
#include "tavolin/layers/layer_attributes.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/shapes/shape_attributes.h"
#include "tavolin/text/text_settings.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/layers_panel.h"

#include <algorithm>

namespace
{

constexpr uint16_t opaque = 0xFFFF;

Fixed as_fixed(uint16_t opacity)
{
    return opacity == opaque ? 0x10000 : opacity;
}

// What layouts bind to. It follows the current layer; a change that comes from there goes to the selected layers.
class FloaterOpacity : public DataBinding::IDataListener
{
public:
    void Show(uint16_t opacity)
    {
        auto* const source = DataBinding::find_source<int32_t>("layer-opacity");
        if (!source)
            return;
        if (GetSource() != source)
            source->AddListener(this, false);
        m_is_showing = true;
        source->SetValue(opacity);
        m_is_showing = false;
    }

    void OnDataChanged(DataBinding::IDataSource* source) override
    {
        canvas* const document = current_document();
        if (m_is_showing || !document || !document->current_layer)
            return;
        const int32_t wanted = dynamic_cast<DataBinding::TypedDataSource<int32_t>&>(*source).GetValue();
        set_selected_layers_opacity(*document, uint16_t(std::clamp<int32_t>(wanted, 0, opaque)));
    }

private:
    bool m_is_showing = false;
};

void show_opacity(uint16_t opacity)
{
    static FloaterOpacity source;
    SetObjectsValue(objects::layer_opacity, as_fixed(opacity), false);
    source.Show(opacity);
}

} // namespace

void update_layer_controls(bool notify)
{
    canvas* const document = current_document();
    cruiser* const current = document ? document->current_layer : nullptr;
    const layer* const blended = as_blended_layer(current);
    const std::optional<LayerBlend> blend = blend_of(current);
    const bool at_rest = current_tool_kind() != ToolKind::Transform; // which shows a layer of its own
    const bool can_change = at_rest && current && !layer_is_locked(*current);
    for (const int16_t object : {objects::preserve_transparency, objects::pick_up_underlying_color})
        EnableObjects(blended && at_rest, object, false);
    EnableObjects(blended && can_change, objects::layer_depth_method, false);
    const bool is_group = current && current->type == CruiserType::Group;
    EnableObjects((blend || is_group) && can_change, objects::layer_opacity, false);
    EnableObjects((blend || (is_group && holds_only_shapes(*current))) && can_change, objects::layer_composite_method,
                  false);
    if (blended && (blended->type == CruiserType::WaterColor || blended->type == CruiserType::LiquidInk))
        EnableObjects(false, objects::preserve_transparency, false);
    EnableObjects(current != nullptr, objects::layer_buttons, false);
    DataBinding::set_source_value<bool>("layer-selected", current != nullptr);
    SetObjectsState(objects::layer_locked, current && current->flags & cruiser_flag::locked, false);
    SetObjectsShortValue(objects::layer_composite_method, blend ? blend->method : int16_t(0), false);
    set_merge_mode_name(blend ? blend->method : int16_t(0));
    SetObjectsShortValue(objects::layer_depth_method, blended ? blended->depth_method : int16_t(0), false);
    refresh_shape_attribute_controls();
    show_opacity(blend ? blend->opacity : opaque);
    if (notify)
        layers_changed();
    else
        update_layer_position_readout(false);
    RedrawObjects(objects::layer_list, false);
    show_text_controls();
    refresh_underpainting_controls();
    refresh_auto_painting_controls();
    check_paint_target();
}

void rebuild_layers_panel()
{
    Layers::Instance().RebuildSoon();
    RedrawObjects(objects::layer_list, false);
}

void refresh_layers_panel_row(cruiser& object)
{
    Layers::Instance().SetLayerVisible(object);
    Layers::Instance().MarkDirty();
    if (is_document_busy() || is_script_playing())
        pending_refresh_flag() = true; // each dab comes here
    else
        RedrawObjects(objects::layer_list, false);
}
