#include "tavolin/document/compositing/drawn_items.h"

#include "bristlon/wet/digital_wet.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/compositing/compositing_passes.h"
#include "tavolin/document/compositing/masked_copy.h"
#include "tavolin/document/compositing/shape_text_drawing.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/wet_paint.h"

namespace
{

Rect drawn_bounds(const cruiser& item)
{
    if (is_drawing(item))
        return item.bounds;
    const auto& object = static_cast<const layer&>(item);
    if (!shows_wet_paint(object))
        return object.bounds;
    Rect wet = moved_rect(object.digital_wet->wet_rect, object.origin_h, object.origin_v);
    ++wet.bottom; // the last wet row and column belong to it
    ++wet.right;
    return united_rects(object.bounds, wet);
}

// The mask itself in place of what it covers, while it is edited.
bool shows_mask(const canvas& document, const cruiser& item)
{
    return &item == document.current_layer && item.layer_mask && item.layer_mask->shown &&
           current_item_is_layer_mask(&item, &document);
}

void fit_mask(const picture& shown, cruiser& item)
{
    if (item.layer_mask && (is_drawing(item) || !static_cast<layer&>(item).mask_fit_suspended))
        sync_layer_mask_geometry(&item, shown.bounds, false);
}

void add_item(std::vector<DrawnItem>& items, canvas* document, cruiser& item, Point dragged)
{
    const bool has_mask_shown = document && shows_mask(*document, item);
    if (!document || !current_masked_copy(*document, item)) {
        items.push_back({&item, dragged, has_mask_shown});
        return;
    }
    for (cruiser* copy = item.masked_copy; copy; copy = has_mask_shown ? nullptr : copy->masked_copy)
        items.push_back({copy, dragged, has_mask_shown});
}

} // namespace

bool DrawnItem::IsDrawing() const
{
    return is_drawing(*item);
}

Rect DrawnItem::PlaceOn(const picture& shown) const
{
    const Rect bounds = shows_mask ? shown.bounds : drawn_bounds(*item);
    return moved_rect(bounds, dragged.h, dragged.v);
}

Point DrawnItem::Origin() const
{
    const auto& object = static_cast<const layer&>(*item);
    return {int16_t(object.origin_v + dragged.v), int16_t(object.origin_h + dragged.h)};
}

std::vector<DrawnItem> drawn_items(picture& shown)
{
    canvas* const document = shown.is_canvas ? static_cast<canvas*>(&shown) : nullptr;
    const Point dragged = document ? shown_drag_offset(*document) : Point{};
    const bool edits_mask = picture_has_shown_mask(&shown);
    std::vector<DrawnItem> items;
    cruiser_iterator walk(shown.members, false, true);
    while (cruiser* item = walk.next()) {
        const bool is_current = document && item == document->current_layer;
        const bool drawn = edits_mask ? is_current : !shown.composite_hidden;
        fit_mask(shown, *item);
        if (drawn && !item->IsHidden())
            add_item(items, document, *item, walk.is_selected(*item) ? dragged : Point{});
    }
    return items;
}
