#include "tavolin/document/channels.h"
#include "tavolin/upcalls/ended_pictures.h"
#include "tavolin/upcalls/shown_colours.h"

#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/menu_lines.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"

namespace
{

constexpr int16_t names_list = 400;
constexpr int16_t layer_mask_name = 208;

list_members<channel_item> items_of(const canvas& document)
{
    return list_members<channel_item>(document.channel_items);
}

bool is_layer_item(const channel_item& item)
{
    return item.kind == ChannelKind::LayerTransparency || item.kind == ChannelKind::LayerChannel ||
           item.kind == ChannelKind::LayerMask;
}

// Where a new item of a kind goes: behind the returned link.
ListLink* place_for(canvas& document, ChannelKind kind)
{
    ListLink& head = document.channel_items;
    switch (kind) {
    case ChannelKind::Composite:
        return &head;
    case ChannelKind::LayerMask:
        return head.next;
    case ChannelKind::LayerChannel:
        for (channel_item& item : items_of(document))
            if (item.kind == ChannelKind::DocumentChannel)
                return item.prev;
        return head.prev;
    default:
        return head.prev;
    }
}

template <class Condition>
void remove_items(canvas& document, Condition&& condition)
{
    for (channel_item& item : items_of(document))
        if (condition(item))
            remove_channel_item(&document, &item);
}

bool shows_channels(const cruiser* object)
{
    return object && (object->type == CruiserType::Image || object->type == CruiserType::WaterColor);
}

void add_channel_items(canvas& document, picture& owner, ChannelKind kind)
{
    for (mask_channel& channel : list_members<mask_channel>(owner.mask_channels))
        new_channel_item(&document, kind == ChannelKind::LayerChannel ? &owner : nullptr, kind, channel.name, &channel);
}

void rebuild_layer_items(canvas& document)
{
    remove_items(document, is_layer_item);
    cruiser* current = document.current_layer;
    if (current && current->layer_mask) {
        TNxStringUTF8 name;
        new_channel_item(&document, current, ChannelKind::LayerMask, name, nullptr);
    }
    if (shows_channels(current))
        add_channel_items(document, static_cast<picture&>(*current), ChannelKind::LayerChannel);
}

void rebuild_document_items(canvas& document)
{
    remove_items(document, [](const channel_item& item) { return item.kind == ChannelKind::DocumentChannel; });
    add_channel_items(document, document, ChannelKind::DocumentChannel);
}

// Whether the items of a kind name exactly a picture's channels.
bool items_match(const canvas& document, ChannelKind kind, const picture& owner)
{
    const ListLink* channel = owner.mask_channels.next;
    for (const channel_item& item : items_of(document)) {
        if (item.kind != kind)
            continue;
        if (channel == &owner.mask_channels || item.channel != channel)
            return false;
        channel = channel->next;
    }
    return channel == &owner.mask_channels;
}

} // namespace

channel_item* new_channel_item(canvas* document, cruiser* owner, ChannelKind kind, TNxStringUTF8& name,
                               mask_channel* channel)
{
    if (kind == ChannelKind::LayerTransparency)
        return nullptr;
    if (kind == ChannelKind::LayerMask) {
        channel = owner->layer_mask;
        TNxStringUTF8 suffix;
        get_ind_string_utf8(suffix, names_list, layer_mask_name);
        name = owner->name;
        name += suffix;
    }
    auto* item = new channel_item;
    item->kind = kind;
    item->layer = owner;
    item->channel = channel;
    item->name = name.Length() ? name : make_default_channel_name(document, owner, kind == ChannelKind::LayerChannel);
    list_insert_after(place_for(*document, kind), item);
    return item;
}

void remove_channel_item(canvas* document, channel_item* item)
{
    if (document->current_channel_item == item) {
        ListLink* successor = item->next != &document->channel_items ? item->next : item->prev;
        select_channel_item(document,
                            successor == &document->channel_items ? nullptr : static_cast<channel_item*>(successor));
    }
    list_remove(item);
    reset_stroke_channel(item);
    if (item->kind == ChannelKind::LayerTransparency) {
        static_cast<layer*>(item->layer)->transparency_shown = false;
        update_picture_channel_flags(item->layer);
    }
    delete item;
}

void select_channel_item(canvas* document, channel_item* wanted)
{
    for (channel_item& item : items_of(*document))
        item.selected = &item == wanted;
    document->current_channel_item = wanted;
    if (wanted) {
        RedrawObjects(objects::mask_list, false);
        RedrawObjects(objects::layer_list, false); // a frame tells whether the layer or its mask is painted on
    }
    redraw_color_objects();
}

RememberedChannel remember_channel_item(const canvas* document)
{
    const channel_item* item = document->current_channel_item;
    return item ? RememberedChannel{item->kind, item->layer, item->channel} : RememberedChannel{};
}

void reselect_channel_item(canvas* document, const RememberedChannel& wanted)
{
    // A layer's mask is another one after the layer was scaled or turned.
    const auto is_wanted = [&wanted](const channel_item& item) {
        return item.kind == wanted.kind && item.layer == wanted.layer &&
               (item.channel == wanted.channel || item.kind == ChannelKind::LayerMask);
    };
    channel_item* found = channel_item_at_row(document, 0);
    for (channel_item& item : items_of(*document))
        if (is_wanted(item)) {
            found = &item;
            break;
        }
    select_channel_item(document, found);
}

int channel_item_count(const canvas* document)
{
    return list_count(&document->channel_items);
}

channel_item* channel_item_at_row(const canvas* document, int row)
{
    for (channel_item& item : items_of(*document))
        if (row-- == 0)
            return &item;
    return nullptr;
}

channel_item* find_channel_item(const canvas& document, ChannelKind kind, int index)
{
    if (index == 0) {
        channel_item* first = channel_item_at_row(&document, 0);
        return first && first->kind != kind ? first : nullptr;
    }
    for (channel_item& item : items_of(document))
        if (item.kind == kind && --index == 0)
            return &item;
    return nullptr;
}

int channel_item_index(const canvas& document, const channel_item& wanted)
{
    int index = 0;
    for (const channel_item& item : items_of(document)) {
        index += item.kind == wanted.kind;
        if (&item == &wanted)
            return index;
    }
    return -1;
}

channel_item* get_channel_by_index(const canvas& document, int index, bool skip_layer_items)
{
    if (index < 1)
        return nullptr;
    int row = 1;
    if (skip_layer_items)
        for (const ChannelKind skipped : {ChannelKind::LayerTransparency, ChannelKind::LayerMask}) {
            const channel_item* item = channel_item_at_row(&document, row);
            row += item && item->kind == skipped;
        }
    return channel_item_at_row(&document, row + index - 1);
}

int append_channel_menu_items(MenuHandle menu)
{
    const canvas* document = current_document();
    const int count = document ? channel_item_count(document) : 0;
    if (count > 1 && CountMenuItems(menu) > 0)
        append_menu_line(menu);
    int place_of_current = 0;
    for (int row = 1; row < count; ++row) {
        const channel_item* item = channel_item_at_row(document, row);
        append_menu_text(menu, item->name);
        if (item == document->current_channel_item)
            place_of_current = row;
    }
    return place_of_current;
}

void refresh_channels_palette()
{
    if (canvas* document = current_document()) {
        const RememberedChannel current = remember_channel_item(document);
        rebuild_layer_items(*document);
        rebuild_document_items(*document);
        if (document->current_layer)
            update_picture_channel_flags(document->current_layer);
        update_document_channel_flags(*document);
        reselect_channel_item(document, current);
    }
    RedrawObjects(objects::mask_list, false);
}

void sync_channels_palette()
{
    canvas* document = current_document();
    if (!document)
        return;
    const RememberedChannel current = remember_channel_item(document);
    const cruiser* shown = document->current_layer;
    const bool layer_matches = !shows_channels(shown) ||
                               items_match(*document, ChannelKind::LayerChannel, static_cast<const picture&>(*shown));
    const bool document_matches = items_match(*document, ChannelKind::DocumentChannel, *document);
    if (!layer_matches)
        rebuild_layer_items(*document);
    if (!document_matches)
        rebuild_document_items(*document);
    if (!layer_matches || !document_matches)
        reselect_channel_item(document, current);
}
