#include "tavolin/document/fitted_bounds.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/rects.h"

namespace
{

// An empty layer counts as being where the document is.
Rect document_area_in(const layer& object, const Rect& document)
{
    const Rect databases = object.Whole();
    return common_rect(moved_rect(document, -object.origin_h, -object.origin_v), databases);
}

// Paint that ignores or reverses its transparency also shows where there is none.
bool shows_only_its_content(const layer& object)
{
    return object.masking_on && !object.masking_inverted;
}

} // namespace

bool has_content_bounds(const layer& object)
{
    const bool is_painted = object.type == CruiserType::Image || object.type == CruiserType::WaterColor ||
                            object.type == CruiserType::LiquidInk;
    return is_painted && !object.is_canvas && !is_reference_layer(object);
}

Rect fitted_bounds(const layer& object, const picture& document)
{
    const Rect area = content_area(object).value_or(document_area_in(object, document.bounds));
    return moved_rect(area, object.origin_h, object.origin_v);
}

FittedBounds::FittedBounds(canvas& document)
{
    for_each_layer_in(document, [&](cruiser& object) {
        sync_layer_mask_geometry(&object, document.bounds, false);
        const auto* const image = dynamic_cast<const layer*>(&object);
        if (!image || !has_content_bounds(*image) || !shows_only_its_content(*image))
            return;
        const Rect fitted = fitted_bounds(*image, document);
        if (fitted != image->bounds)
            m_bounds.emplace(image, fitted);
    });
}

const Rect& FittedBounds::Of(const cruiser& item) const
{
    const auto found = m_bounds.find(&item);
    return found == m_bounds.end() ? item.bounds : found->second;
}
