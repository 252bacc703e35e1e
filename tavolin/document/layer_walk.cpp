#include "tavolin/document/layer_walk.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/selection.h"
#include "tavolin/document/shape.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/upcalls/brush_feedback.h"
#include "tavolin/upcalls/drawn_layers.h"
#include "tavolin/upcalls/layers_panel.h"

#include <algorithm>

namespace
{

list_members<cruiser> members_of(const cruiser_group& holder)
{
    return list_members<cruiser>(holder.members);
}

cruiser_group& as_group(cruiser& item)
{
    return static_cast<cruiser_group&>(item);
}

const cruiser_group& as_group(const cruiser& item)
{
    return static_cast<const cruiser_group&>(item);
}

void walk_layers_in(cruiser_group& holder, const LayerVisitor& visit, bool with_groups)
{
    for (cruiser& member : members_of(holder)) {
        if (!is_container(member)) {
            visit(member);
            continue;
        }
        if (member.type == CruiserType::Image || with_groups)
            visit(member);
        walk_layers_in(as_group(member), visit, with_groups);
    }
}

bool group_contains_only_image_layers(const cruiser_group& group)
{
    return std::ranges::all_of(members_of(group), [](const cruiser& member) {
        return member.type == CruiserType::Image ||
               (member.type == CruiserType::Group && group_contains_only_image_layers(as_group(member)));
    });
}

void unite(Rect& all, const Rect& more, bool& first)
{
    if (first)
        all = more;
    else
        MacUnionRect(&all, &more, &all);
    first = false;
}

} // namespace

bool is_container(const cruiser& item)
{
    return item.type == CruiserType::Group ||
           (item.type == CruiserType::Image && !list_is_empty(&as_group(item).members));
}

void for_each_layer_in(cruiser_group& holder, const LayerVisitor& visit)
{
    walk_layers_in(holder, visit, false);
}

void for_each_layer_and_group_in(cruiser_group& holder, const LayerVisitor& visit)
{
    walk_layers_in(holder, visit, true);
}

void for_each_selected_layer_in(cruiser_group& holder, const LayerVisitor& visit, bool inherited)
{
    for (cruiser& member : members_of(holder)) {
        const bool passed = member.selected || inherited;
        if (member.type == CruiserType::Group && member.open && (inherited || !member.selected)) {
            for_each_selected_layer_in(as_group(member), visit, inherited);
            continue;
        }
        const bool has_floaters = member.type == CruiserType::Image && is_container(member);
        const ListLink* following = member.next;
        if (passed)
            visit(member);
        const bool still_there = following->prev == &member;
        if (has_floaters && still_there)
            for_each_selected_layer_in(as_group(member), visit, passed);
    }
}

void for_each_selected_layer(const LayerVisitor& visit)
{
    if (canvas* document = current_document())
        for_each_selected_layer_in(*document, visit, false);
}

void for_each_listed_layer(const LayerVisitor& visit)
{
    if (canvas* document = current_document())
        for_each_selected_layer_in(*document, visit, true);
}

int count_selected_layers(const cruiser_group& holder)
{
    int count = 0;
    for (const cruiser& member : members_of(holder)) {
        count += member.selected;
        if (is_container(member) && (member.type == CruiserType::Image || member.open))
            count += count_selected_layers(as_group(member));
    }
    return count;
}

int count_visible_layers(picture& holder)
{
    int count = 0;
    cruiser_iterator walk(holder.members, false, true);
    while (const cruiser* item = walk.next())
        count += !item->IsHidden();
    return count;
}

bool selection_is_image_layers_only(const cruiser_group& holder)
{
    return std::ranges::all_of(members_of(holder), [](const cruiser& member) {
        if (member.type == CruiserType::Group)
            return member.selected ? group_contains_only_image_layers(as_group(member))
                                   : !member.open || selection_is_image_layers_only(as_group(member));
        return !member.selected || member.type == CruiserType::Image;
    });
}

bool contains_special_layers(const cruiser* item)
{
    if (!item)
        return false;
    if (item->type == CruiserType::Group)
        return std::ranges::any_of(members_of(as_group(*item)),
                                   [](const cruiser& member) { return contains_special_layers(&member); });
    return item->type != CruiserType::Image ||
           (!item->is_canvas && is_reference_layer(static_cast<const layer&>(*item)));
}

bool contains_no_water_color_layer(const cruiser_group& holder)
{
    return std::ranges::none_of(members_of(holder), holds_water_color);
}

bool holds_water_color(const cruiser& item)
{
    return item.type == CruiserType::WaterColor ||
           (is_container(item) && !contains_no_water_color_layer(as_group(item)));
}

canvas* document_of(const cruiser& item)
{
    const cruiser* outermost = &item;
    while (outermost->holder)
        outermost = outermost->holder;
    return outermost->is_canvas ? static_cast<canvas*>(const_cast<cruiser*>(outermost)) : nullptr;
}

canvas* document_for(const cruiser& item)
{
    canvas* const document = document_of(item);
    return document ? document : current_document();
}

cruiser_group* group_around(const cruiser& item)
{
    return item.holder && !item.holder->is_canvas ? item.holder : nullptr;
}

layer* floats_on(const cruiser& item)
{
    cruiser_group* const holder = group_around(item);
    return holder && holder->type == CruiserType::Image ? static_cast<layer*>(holder) : nullptr;
}

bool holds(const cruiser& container, const cruiser& item)
{
    const cruiser* around = item.holder;
    while (around && around != &container)
        around = around->holder;
    return around;
}

cruiser_group* find_parent_group(cruiser_group& within, const cruiser* item)
{
    return item && holds(within, *item) ? item->holder : nullptr;
}

cruiser* find_top_level_ancestor(cruiser_group& within, const cruiser* item)
{
    while (item && item->holder != &within)
        item = item->holder;
    return const_cast<cruiser*>(item);
}

uint64_t newest_layer(cruiser& item)
{
    uint64_t newest = item.is_canvas || item.type == CruiserType::Group ? 0 : item.number;
    if (item.is_canvas || is_container(item))
        for_each_layer_in(as_group(item), [&](const cruiser& member) { newest = std::max(newest, member.number); });
    return newest;
}

int container_levels(const cruiser& item)
{
    int inside = 0;
    if (!is_container(item))
        return 0;
    for (const cruiser& member : members_of(as_group(item)))
        inside = std::max(inside, container_levels(member));
    return inside + 1;
}

bool can_hold_levels(const cruiser_group& holder, int levels)
{
    for (const cruiser* around = holder.is_canvas ? nullptr : &holder; around; around = group_around(*around))
        ++levels;
    return levels <= cruiser_iterator::max_level;
}

void update_group_bounds(cruiser_group& group)
{
    if (group.is_canvas || group.type != CruiserType::Group || list_is_empty(&group.members))
        return;
    Rect all = {};
    bool first = true;
    for (cruiser& member : members_of(group)) {
        if (member.type == CruiserType::Group)
            update_group_bounds(as_group(member));
        unite(all, member.bounds, first);
        if (member.type == CruiserType::Image)
            for (const cruiser& floater : members_of(as_group(member)))
                unite(all, floater.bounds, first);
    }
    group.origin_h = all.left;
    group.origin_v = all.top;
    group.bounds = all;
}

Rect get_layer_bounds(cruiser& item)
{
    if (item.type == CruiserType::Group)
        update_group_bounds(as_group(item));
    else if (item.type == CruiserType::Shape)
        shape_compute_bounds(static_cast<shape&>(item));
    return item.bounds;
}

void drop_masked_copy(cruiser& item)
{
    if (!item.masked_copy)
        return;
    drop_masked_copy(*item.masked_copy);
    item.masked_copy->layer_mask = nullptr;
    release_cruiser(item.masked_copy);
    item.masked_copy = nullptr;
    item.masked_copy_stale = true;
}

void set_layer_panel_flag(cruiser& object, bool stale)
{
    object.masked_copy_stale = stale;
    refresh_layers_panel_row(object);
}

void layers_changed()
{
    rebuild_layers_panel();
    RedrawObjects(objects::layer_list, false);
    update_layer_position_readout(false);

    check_followed_outlines();
}
