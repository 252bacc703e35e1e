#include "tavolin/layers/plugin_layers.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/plugin_layer.h"
#include "tavolin/document/rects.h"
#include "tavolin/layers/dynamic_layers.h"
#include "tavolin/upcalls/document_looks.h"

namespace
{

void note_change(cruiser_plugin& above, const Rect& area)
{
    const Rect touched = common_rect(above.bounds, area);
    if (is_empty_rect(touched))
        return;
    above.pending_update = is_empty_rect(above.pending_update) ? touched : united_rects(above.pending_update, touched);
}

} // namespace

void update_plugin_layers_rect(picture* holder, cruiser* changed, const Rect* area, bool redraw, bool include_layer)
{
    auto* const document = static_cast<canvas*>(holder);
    const Rect whole = changed ? get_layer_bounds(*changed) : document->Whole();
    const Rect& touched = area ? *area : whole;

    bool is_above = !changed;
    cruiser_iterator walk(document->members, false, true);
    while (cruiser* item = walk.next()) {
        if (item->type == CruiserType::PlugIn && (is_above || (item == changed && include_layer)))
            note_change(static_cast<cruiser_plugin&>(*item), touched);
        is_above |= item == changed;
    }
    if (redraw)
        invalidate_in_view(*document, touched);
}

void refresh_plugin_layers(picture* document, const Rect& area)
{
    for_each_layer_in(*document, [&](cruiser& item) {
        if (item.type != CruiserType::PlugIn)
            return;
        auto& object = static_cast<cruiser_plugin&>(item);
        if (is_empty_rect(common_rect(object.pending_update, area)))
            return;
        object.pending_update = {};
        if (document->is_canvas)
            update_plugin_layer(static_cast<canvas&>(*document), object);
    });
}
