#include "tavolin/document/compositing/masked_copy.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/shape.h"
#include "tavolin/layers/layer_flattening.h"

const cruiser* current_masked_copy(canvas& document, cruiser& item)
{
    const bool is_drawing = item.type == CruiserType::Shape || item.type == CruiserType::Text;
    if (!is_drawing || !item.layer_mask || !item.layer_mask->mask_enabled)
        return nullptr;
    if (item.masked_copy && !item.masked_copy_stale)
        return item.masked_copy;
    drop_masked_copy(item);
    cruiser* const items[] = {&item};
    layer* const copy = flatten_to_layer(document, items, OwnMask::LeftOut);
    if (!copy)
        return nullptr;
    if (item.type == CruiserType::Shape) {
        const auto& drawn = static_cast<const shape&>(item);
        copy->composite_method = int16_t(drawn.IsFilled() ? drawn.FillMethod() : drawn.StrokeMethod());
    }
    copy->layer_mask = item.layer_mask; // shared, and given back by drop_masked_copy
    item.masked_copy = copy;
    item.masked_copy_stale = false;
    return copy;
}
