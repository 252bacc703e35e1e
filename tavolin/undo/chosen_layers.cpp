#include "tavolin/undo/chosen_layers.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/channels.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/undo/memory_shortage.h"
#include "tavolin/upcalls/drawn_layers.h"

#include <algorithm>
#include <utility>

namespace
{

// Answers whether anything is selected.
bool open_groups_of_selected(cruiser_group& holder)
{
    bool any = false;
    for (cruiser& member : list_members<cruiser>(holder.members)) {
        if (!member.selected && is_container(member) && open_groups_of_selected(static_cast<cruiser_group&>(member)))
            any = member.open = true;
        any |= member.selected;
    }
    return any;
}

void select(canvas& document, cruiser& object, bool selected)
{
    if (std::exchange(object.selected, selected) != selected)
        update_plugin_layers_rect(&document, &object, nullptr, true, true);
}

// Answers whether any of the members, or what they hold, is selected.
bool settle_members(canvas& document, cruiser_group& holder)
{
    bool any = false;
    for (cruiser& member : list_members<cruiser>(holder.members)) {
        const bool holds_any = is_container(member) && settle_members(document, static_cast<cruiser_group&>(member));
        if (holds_any && member.type == CruiserType::Group) {
            auto& group = static_cast<cruiser_group&>(member);
            const bool members_count =
                group.open && (!group.selected || (document.current_layer && holds(group, *document.current_layer)));
            if (!members_count)
                for_each_layer_and_group_in(group, [&](cruiser& inner) { select(document, inner, false); });
            select(document, group, !members_count);
        }
        any |= holds_any || member.selected;
    }
    return any;
}

cruiser* topmost_selected(canvas& document)
{
    cruiser* found = nullptr;
    for_each_layer_and_group_in(document, [&found](cruiser& object) {
        if (object.selected)
            found = &object;
    });
    return found;
}

cruiser* selected_around(canvas& document, cruiser* object)
{
    while (object && object != &document && !object->selected)
        object = object->holder;
    return object == &document ? nullptr : object;
}

} // namespace

ChosenLayers::ChosenLayers(canvas& document)
    : current(document.current_layer), on_mask(remember_channel_item(&document).kind == ChannelKind::LayerMask)
{
    for_each_layer_and_group_in(document, [this](cruiser& object) {
        if (object.selected)
            selected.push_back(&object);
    });
}

void ChosenLayers::Choose(canvas& document) const
{
    show_within_memory([&] { unselect_all_layers(&document); });
    cruiser* next = nullptr;
    for_each_layer_and_group_in(document, [&](cruiser& object) {
        object.selected = std::ranges::find(selected, &object) != selected.end();
        if (&object == current)
            next = &object;
    });
    show_chosen_layers(document);
    // The tool may refuse, but a layer that has left the document cannot stay current.
    bool is_chosen = false;
    show_within_memory([&] { is_chosen = set_current_layer(&document, next); });
    if (!is_chosen)
        document.current_layer = next;
    if (!on_mask || !next || !next->layer_mask || &document != current_document())
        return;
    refresh_channels_palette();
    select_channel_item(&document, find_channel_item(document, ChannelKind::LayerMask, 1));
}

void choose_next_layer(canvas& document)
{
    show_chosen_layers(document);
    cruiser* const next = topmost_selected(document);
    if (next != document.current_layer && !set_current_layer(&document, next))
        document.current_layer = next;
}

void show_chosen_layers(canvas& document)
{
    open_groups_of_selected(document);
}

void settle_chosen_layers(canvas& document)
{
    if (!document.current_layer && document.selected)
        unselect_all_layers(&document);
    settle_members(document, document);
    cruiser* next = selected_around(document, document.current_layer);
    if (!next)
        next = topmost_selected(document);
    if (next != document.current_layer)
        set_current_layer(&document, next);
}
