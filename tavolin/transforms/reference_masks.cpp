#include "tavolin/transforms/reference_masks.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_transform.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/reshaped_parts.h"
#include "tavolin/undo/undo_recorders.h"

#include <memory>

// As the painter left it, and how its layer lay then.
struct painted_mask {
    painted_mask(layer_mask_channel* copy, const layer_transform& where) : mask(copy), transform(where) {}
    ~painted_mask() { dispose_detached_layer_mask(mask); }
    painted_mask(const painted_mask&) = delete;

    layer_mask_channel* const mask;
    const layer_transform transform;
};

namespace
{

// Where a mask can be of use: at the layer, and wherever the painter may paint once it is one of pixels.
Rect masked_area(const canvas& document, const Rect& item)
{
    return united_rects(document.bounds, item);
}

bool is_still_as_pulled(const canvas& document, const layer_mask_channel& seen, const layer_transform& now)
{
    const OwnedCruiser<layer> pulled(seen.painted ? new_layer(1, 1, clear_pixel) : nullptr);
    if (!pulled)
        return false;
    pulled->bounds = seen.mask_origin;
    const Rect area = masked_area(document, pulled->bounds);
    const transform_quad way = way_between(document, seen.painted->transform, now);
    constexpr int rounding = 1; // of the same values in another place
    return give_pulled_mask(document, *seen.painted->mask, way, area, *pulled) &&
           is_same_mask(*pulled->layer_mask, seen, area, rounding);
}

// What a mask is to be pulled from. Null: no memory.
std::shared_ptr<const painted_mask> painted_mask_of(const canvas& document, const layer_mask_channel& seen,
                                                    const layer_transform& now)
{
    if (is_still_as_pulled(document, seen, now))
        return seen.painted;
    layer_mask_channel* const copy = duplicate_layer_mask(seen);
    if (!copy)
        return nullptr;
    copy->painted = nullptr;
    return std::make_shared<painted_mask>(copy, now);
}

} // namespace

transform_quad way_between(const canvas& document, const layer_transform& before, const layer_transform& now)
{
    transform_quad way = quad_init_from_rect(document.bounds);
    if (!transform_is_singular(before))
        for (quad_point& corner : way.corners)
            corner = place_in_document(now, place_in_source(before, corner));
    return way;
}

bool pull_mask(const canvas& document, layer& object, const layer_transform& before)
{
    const std::shared_ptr<const painted_mask> painted = painted_mask_of(document, *object.layer_mask, before);
    if (!painted)
        return false;
    const bool is_enabled = object.layer_mask->mask_enabled; // perhaps not as when it was painted
    undo_entry_take_layer_mask(&object);
    const transform_quad way = way_between(document, painted->transform, object.transform);
    if (!give_pulled_mask(document, *painted->mask, way, masked_area(document, object.bounds), object))
        return false;
    object.layer_mask->painted = painted;
    object.layer_mask->mask_enabled = is_enabled;
    return true;
}
