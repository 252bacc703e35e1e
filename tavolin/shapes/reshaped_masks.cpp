#include "tavolin/shapes/reshaped_masks.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/pixels/quad_mapping.h"
#include "tavolin/document/pixels/transform_quad.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/reshaped_parts.h"
#include "tavolin/undo/undo_recorders.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace
{

// What to take of a mask that is pulled as a whole, so that it reaches around the item. Strokes keep their width when
// outlines shrink; and the soft edge of what was taken stays away from the item, however often this is done.
Rect part_around(const transform_quad& mask, const Rect& item)
{
    constexpr int room = 32;
    const QuadMapping mapping(mask);
    quad_point first = {double(rect_width(mask.start) - 1), double(rect_height(mask.start) - 1)}, last = {1, 1};
    for (const quad_point corner : quad_init_from_rect(widened_rect(item, room)).corners) {
        const quad_point place = mapping.Find(corner, 1).place;
        first = {std::min(first.x, place.x), std::min(first.y, place.y)};
        last = {std::max(last.x, place.x), std::max(last.y, place.y)};
    }
    const Rect part = {int16_t(first.y), int16_t(first.x), int16_t(std::ceil(last.y)), int16_t(std::ceil(last.x))};
    return moved_rect(part, mask.start.left, mask.start.top);
}

} // namespace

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
        const transform_quad mask = quad_of_rect(way, mask_channel_get_bounds(*held.original));
        free_layer_mask(held.owner);
        give_reshaped_mask(m_document, *held.original, quad_of_rect(mask, part_around(mask, held.owner->bounds)),
                           *held.owner);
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
