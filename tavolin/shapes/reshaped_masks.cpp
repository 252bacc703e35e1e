#include "tavolin/shapes/reshaped_masks.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/pixels/transform_quad.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/reshaped_parts.h"
#include "tavolin/undo/undo_recorders.h"

#include <utility>

ReshapedMasks::ReshapedMasks(canvas& document, const std::vector<cruiser*>& items) : m_document(document)
{
    for (cruiser* const item : items)
        if (item->layer_mask && sync_layer_mask_geometry(item, document.bounds, false))
            m_held.push_back({item, item->bounds, std::exchange(item->layer_mask, nullptr)});
    Follow([](TNxPoint point) { return point; });
}

ReshapedMasks::~ReshapedMasks()
{
    for (const Held& held : m_held) {
        free_layer_mask(held.owner);
        held.owner->layer_mask = held.original;
        drop_masked_copy(*held.owner);
    }
}

void ReshapedMasks::Follow(const ShapePointChange& change)
{
    for (const Held& held : m_held) {
        transform_quad way = quad_init_from_rect(widened_rect(held.bounds, 1)); // lines may have no height
        for (quad_point& corner : way.corners)
            corner = in_pixels(change({Fixed(corner.x * 65536), Fixed(corner.y * 65536)}));
        free_layer_mask(held.owner);
        give_pulled_mask(m_document, *held.original, way, held.owner->bounds, *held.owner);
        drop_masked_copy(*held.owner);
    }
}

void ReshapedMasks::Keep()
{
    for (const Held& held : m_held) {
        layer_mask_channel* const reshaped = std::exchange(held.owner->layer_mask, held.original);
        undo_entry_take_layer_mask(held.owner);
        held.owner->layer_mask = reshaped;
    }
    m_held.clear();
}
