#include "tavolin/document/compositing/masked_copy.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/layer_combine.h"
#include "tavolin/document/compositing/shape_text_drawing.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/shape.h"
#include "tavolin/layers/layer_flattening.h"
#include "tavolin/shapes/shape_drawing.h"
#include "tavolin/text/text_conversion.h"
#include "tavolin/text/text_object.h"

namespace
{

bool has_only_normal_parts(const cruiser& item)
{
    if (item.type == CruiserType::Shape) {
        const auto& drawn = static_cast<const shape&>(item);
        return (!drawn.IsFilled() || is_normal_method(drawn.FillMethod())) &&
               (!drawn.IsStroked() || is_normal_method(drawn.StrokeMethod()));
    }
    const text_block* const text = static_cast<const text_cruiser&>(item).text;
    return !text || (is_normal_method(text->style.fill.composite_method) &&
                     (!has_shadow(*text) || is_normal_method(text->style.shadow.composite_method)));
}

// Normal parts are one layer, through whose upper part the lower one does not shine.
DrawingParts parts_behind_mask(canvas& document, cruiser& item)
{
    if (!has_only_normal_parts(item))
        return parts_of_drawing(item);
    cruiser* const items[] = {&item};
    return {flatten_to_layer(document, items, OwnMask::LeftOut)};
}

} // namespace

DrawingParts parts_of_drawing(const cruiser& item)
{
    if (item.type == CruiserType::Shape) {
        const auto& drawn = static_cast<const shape&>(item);
        return {render_shape_part(drawn, ShapePart::Fill), render_shape_part(drawn, ShapePart::Stroke)};
    }
    const text_block& text = *static_cast<const text_cruiser&>(item).text;
    if (has_shadow(text) && text.style.shadow_method == TextShadow::Inside)
        return {render_shaded_text(text)};
    TextImages made;
    render_text_to_layers(text, made);
    return {made.shadow, made.letters};
}

bool needs_masked_copy(const cruiser& item)
{
    return is_drawing(item) && item.layer_mask && item.layer_mask->mask_enabled;
}

const cruiser* current_masked_copy(canvas& document, cruiser& item)
{
    if (!needs_masked_copy(item))
        return nullptr;
    if (item.masked_copy && !item.masked_copy_stale)
        return item.masked_copy;
    drop_masked_copy(item);
    sync_layer_mask_geometry(&item, document.bounds, false); // it may have moved since it was last seen
    cruiser** place = &item.masked_copy;
    for (layer* const part : parts_behind_mask(document, item)) {
        if (!part)
            continue;
        part->layer_mask = item.layer_mask; // shared, and given back by drop_masked_copy
        *place = part;
        place = &part->masked_copy;
    }
    item.masked_copy_stale = false;
    return item.masked_copy;
}
