#include "tavolin/document/canvas.h"
#include "tavolin/interface/value_commands.h"
#include "tavolin/layers/layer_attributes.h"
#include "tavolin/layers/layer_dropping.h"
#include "tavolin/layers/layer_masking.h"
#include "tavolin/layers/layer_options.h"

#include <algorithm>

// What interface objects set on layers.

namespace
{

void set_layer_opacity(const palette_obj& sender)
{
    if (canvas* const document = current_document())
        set_selected_layers_opacity(*document, uint16_t(std::clamp(sender.GetFixedValue(), 0, 0xFFFF)));
}

void set_masking(const palette_obj& sender)
{
    canvas* const document = current_document();
    const auto masking = LayerMasking(std::clamp<int16_t>(sender.GetShortValue(), 0, 2));
    if (document && document->current_layer)
        set_layer_masking(*document, *document->current_layer, masking);
}

void unlock_layer(const palette_obj&)
{
    if (canvas* const document = current_document(); document && document->current_layer)
        lock_layer(*document, *document->current_layer, false);
}

const ValueCommands values = {
    {116, nullptr, [](const palette_obj&) { drop_and_record(); }},
    {404, holds_short, set_masking},
    {405, holds_fixed, set_layer_opacity},
    {522, holds_state, [](const palette_obj& sender) { set_auto_select_layer(sender.GetState()); }},
    {573, holds_state, [](const palette_obj& sender) { set_pick_up_underlying_color(sender.GetState()); }},
    {575, holds_state, [](const palette_obj& sender) { set_preserve_transparency(sender.GetState()); }},
    {610, nullptr, unlock_layer},
    {641, nullptr, [](const palette_obj&) { set_auto_select_layer(false); }},
};

} // namespace
