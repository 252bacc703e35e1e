#include "tavolin/interface/layer_controls.h"

#include "tavolin/app/binding/source_registry.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_attributes.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers_panel.h"
#include "tavolin/interface/objects.h"
#include "tavolin/interface/thumb_list_settings.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/selection/selection.h"

namespace
{

constexpr uint16_t opaque = 0xFFFF;

Fixed as_fixed(uint16_t opacity)
{
    return opacity == opaque ? 0x10000 : opacity;
}

} // namespace

void update_layer_controls(bool notify)
{
    canvas* const document = current_document();
    cruiser* const current = document ? document->current_layer : nullptr;
    const layer* const blended = as_blended_layer(current);
    const bool enabled = blended != nullptr;
    for (const int16_t object :
         {kPreserveTransparency, kPickUpUnderlyingColor, kDepthMethod, kCompositeMethod, kLayerOpacity})
        EnableObjects(enabled, object, false);
    if (enabled && (blended->type == CruiserType::WaterColor || blended->type == CruiserType::LiquidInk))
        EnableObjects(false, kPreserveTransparency, false);
    EnableObjects(current != nullptr, kLayerButtons, false);
    DataBinding::set_source_value<bool>("layer-selected", current != nullptr);
    SetObjectsState(kLayerLockBox, current && current->flags & cruiser_flag::locked, false);
    SetObjectsShortValue(kCompositeMethod, blended ? blended->composite_method : int16_t(0), false);
    SetObjectsShortValue(kDepthMethod, blended ? blended->depth_method : int16_t(0), false);
    SetObjectsValue(kLayerOpacity, as_fixed(blended ? blended->opacity : opaque), false);
    if (notify)
        layers_changed();
    else
        update_layer_position_readout(false);
    RedrawObjects(layer_list_object, false);
    check_paint_target();
}

void rebuild_layers_panel()
{
    RedrawObjects(layer_list_object, false);
}

void refresh_layers_panel_row(cruiser&)
{
    RedrawObjects(layer_list_object, false);
}
