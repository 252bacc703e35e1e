#include "tavolin/shapes/reshaped_masks.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/transforms/reshaping.h"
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
        transform_quad quad = quad_init_from_rect(held.bounds);
        for (quad_point& corner : quad.corners) {
            const TNxPoint place = change({Fixed(corner.x * 65536), Fixed(corner.y * 65536)});
            corner = {place.x / 65536.0, place.y / 65536.0};
        }
        free_layer_mask(held.owner);
        give_reshaped_mask(m_document, *held.original, quad, *held.owner);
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
