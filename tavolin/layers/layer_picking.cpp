#include "tavolin/layers/layer_picking.h"

#include "platform/toolbox/events.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/windows/window.h"
#include "tavolin/base/dialogs/mouse_waits.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/layer_outline.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/fitted_bounds.h"
#include "tavolin/document/guide_snapping.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/modified.h"
#include "tavolin/document/pixels/picture_sampling.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/document/shape.h"
#include "tavolin/layers/layer_options.h"
#include "tavolin/layers/layer_rows.h"
#include "tavolin/shapes/shape_hits.h"
#include "tavolin/text/text_block.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/upcalls/drawn_layers.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/scripted_work.h"

#include <algorithm>
#include <cstdlib>

namespace
{

constexpr int covered_by_shadow = 40; // within letters, so much of it means the shadow

struct LayerHit {
    bool picked = false;
    bool text_shadow = false;
};

LayerHit hit_text(const text_cruiser& object, TNxPoint point)
{
    if (!object.text)
        return {};
    const TextHit hit = text_hit_test(*object.text, point);
    if (!hit.shadow_inside)
        return {hit.letters || hit.shadow, !hit.letters && hit.shadow};
    const bool shadow = hit.shadow > covered_by_shadow;
    return {shadow || hit.letters, shadow};
}

bool hit_shape(const shape& object, TNxPoint point)
{
    const bool filled = object.flags & shape_flag::filled, stroked = object.flags & shape_flag::stroked;
    if (!filled && !stroked)
        return shape_outline_hit(point, object);
    return (filled && point_in_shape_fill(point, object)) || (stroked && point_on_shape_stroke(point, object));
}

uint8_t transparency_at(const picture& source, int h, int v)
{
    return uint8_t(picture_get_pixel(&source, h - source.origin_h, v - source.origin_v) >> 24);
}

bool hit_pixels(const canvas& document, const layer& object, int h, int v)
{
    if (object.opacity == 0)
        return false;
    const uint8_t transparency = transparency_at(object, h, v);
    if (object.type == CruiserType::PlugIn)
        return !object.masking_on || transparency != 255;
    if (!object.masking_on)
        return true;
    if (transparency == (object.masking_inverted ? 0 : 255))
        return false;
    if (!object.path_mode)
        return true;
    const uint8_t selection_value = uint8_t(picture_get_pixel(&document, h, v) >> 24);
    return selection_value != (object.path_mode_alt ? 255 : 0);
}

bool is_masked_away(const cruiser& object, int h, int v)
{
    if (!object.layer_mask || !object.layer_mask->mask_enabled)
        return false;
    uint8_t shown = 0;
    read_layer_mask_block(*object.layer_mask, {to_short(v), to_short(h), to_short(v + 1), to_short(h + 1)}, &shown);
    return shown == 0;
}

LayerHit hit_layer(const canvas& document, const cruiser& object, TNxPoint point)
{
    const int h = point.x >> 16, v = point.y >> 16;
    const Rect& bounds = object.bounds;
    if (h < bounds.left || h >= bounds.right || v < bounds.top || v >= bounds.bottom || is_masked_away(object, h, v))
        return {};
    switch (object.type) {
    case CruiserType::Group:
        return {};
    case CruiserType::Shape:
        return {hit_shape(static_cast<const shape&>(object), point)};
    case CruiserType::Text:
        return hit_text(static_cast<const text_cruiser&>(object), point);
    default:
        return {hit_pixels(document, static_cast<const layer&>(object), h, v)};
    }
}

// What lies on top comes first: a layer's floaters before itself.
void collect_hits(const canvas& document, const cruiser_group& holder, TNxPoint point, std::vector<PickedLayer>& hits)
{
    for (const ListLink* link = holder.members.prev; link != &holder.members; link = link->prev) {
        auto& member = static_cast<cruiser&>(const_cast<ListLink&>(*link));
        if (member.IsHidden())
            continue;
        if (is_container(member))
            collect_hits(document, static_cast<cruiser_group&>(member), point, hits);
        if (const LayerHit hit = hit_layer(document, member, point); hit.picked)
            hits.push_back({&member, hit.text_shadow});
    }
}

// What is painted on it; a closed group by any layer in it.
bool touches(const canvas& document, cruiser& object, const TNxRect& area)
{
    if (object.IsHidden())
        return false;
    if (object.type == CruiserType::Group)
        return std::ranges::any_of(list_members<cruiser>(static_cast<cruiser_group&>(object).members),
                                   [&](cruiser& member) { return touches(document, member, area); });
    const Rect bounds = known_painted_bounds(document, object);
    return bounds.left * 65536 < area.right && area.left < bounds.right * 65536 && bounds.top * 65536 < area.bottom &&
           area.top < bounds.bottom * 65536;
}

// Answers whether any is selected then.
bool select_members_in_rect(canvas* document, cruiser_group& holder, const TNxRect& area, bool toggle)
{
    bool any = false;
    for (cruiser& member : list_members<cruiser>(holder.members)) {
        if (member.IsHidden() || member.flags & cruiser_flag::locked)
            continue;
        if (member.type == CruiserType::Group && member.open) {
            if (select_members_in_rect(document, static_cast<cruiser_group&>(member), area, toggle))
                member.selected = false; // they were chosen last
        } else if (touches(*document, member, area)) {
            member.selected = !toggle || !member.selected;
            note_layer_changed(document, &member);
        }
        any |= member.selected;
    }
    return any;
}

void draw_band(DocumentView* view, const TNxRect& band)
{
    const TNxPoint corners[] = {
        {band.left, band.top}, {band.right, band.top}, {band.right, band.bottom}, {band.left, band.bottom}};
    for (int i = 0; i < 4; ++i)
        draw_view_line(view, corners[i], corners[(i + 1) % 4]);
}

} // namespace

std::vector<PickedLayer> layers_under_point(const canvas& document, TNxPoint point)
{
    std::vector<PickedLayer> hits;
    collect_hits(document, document, point, hits);
    return hits;
}

PickedLayer layer_under_point(canvas& document, TNxPoint point)
{
    cruiser* current = document.current_layer;
    if (current && !auto_select_layer())
        return {current, current->type == CruiserType::Text &&
                             hit_text(static_cast<const text_cruiser&>(*current), point).text_shadow};
    const std::vector<PickedLayer> hits = layers_under_point(document, point);
    if (hits.empty())
        return {};
    cruiser& shown = listed_item(document, *hits.front().layer);
    return &shown == hits.front().layer ? hits.front() : PickedLayer{&shown};
}

void select_layers_in_rect(canvas* document, const TNxRect& area, bool toggle)
{
    const SmallChange small(*document, UnsavedWork::None);
    select_members_in_rect(document, *document, area, toggle);
    const std::vector<cruiser*> selected = selected_layer_rows(*document);
    set_current_layer(document, selected.empty() ? nullptr : selected.front());
    if (document->current_layer && document->current_layer->type == CruiserType::Shape)
        clear_selection(document); // as when it is picked alone
    tell_document_changed(*document);
}

void track_layer_marquee(canvas* document, const EventRecord& press)
{
    const auto pointer_in_picture = [document](Point window_point) {
        return snap_point_to_guides(document, window_point);
    };
    Point pressed = press.where;
    GlobalToLocal(&pressed);
    const TNxPoint anchor = pointer_in_picture(pressed);
    TNxRect band(anchor, anchor);
    draw_band(document->view, band);
    for (Point pointer = pressed; wait_click_or_drag(pointer) == MouseWait::Moved;) {
        const TNxPoint here = pointer_in_picture(pointer);
        const TNxRect wanted = {std::min(anchor.x, here.x), std::min(anchor.y, here.y), std::max(anchor.x, here.x),
                                std::max(anchor.y, here.y)};
        if (wanted == band)
            continue;
        draw_band(document->view, band);
        band = wanted;
        draw_band(document->view, band);
    }
    draw_band(document->view, band);
    const int64_t least = int64_t(GetSystemMetrics(SM_CXDRAG) + 1) * document->InverseZoom();
    if (int64_t(band.right) - band.left >= least || int64_t(band.bottom) - band.top >= least) {
        select_layers_in_rect(document, band, press.modifiers & shiftKey);
        record_chosen_layers(*document);
    }
    update_last_effect_items();
}
