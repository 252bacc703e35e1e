#include "tavolin/io/document_contents.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/view_rendering.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/picture_databases.h"
#include "tavolin/document/selection.h"
#include "tavolin/document/thumbnail_cache.h"
#include "tavolin/text/text_object.h"

#include <utility>

namespace
{

void swap_lists(ListHead& a, ListHead& b)
{
    ListLink rest;
    const auto move_members = [](ListLink& from, ListLink& to) {
        list_init(&to);
        if (list_is_empty(&from))
            return;
        to = from;
        to.next->prev = &to;
        to.prev->next = &to;
        list_init(&from);
    };
    move_members(a, rest);
    move_members(b, a);
    move_members(rest, b);
}

void swap_databases(picture& a, picture& b)
{
    for (picture_database PictureRecord::*plane :
         {&PictureRecord::pixels, &PictureRecord::wet_plane, &PictureRecord::depth_plane,
          &PictureRecord::digital_wet_plane, &PictureRecord::digital_wet_plane2})
        exchange_databases(a.*plane, b.*plane);
    std::swap(a.digital_wet, b.digital_wet);
    std::swap(a.attachment, b.attachment);
    swap_lists(a.mask_channels, b.mask_channels);
    for (picture* owner : {&a, &b})
        for (mask_channel& channel : list_members<mask_channel>(owner->mask_channels))
            channel.database.owner = owner;
}

void swap_sizes(canvas& a, canvas& b)
{
    std::swap(a.height, b.height);
    std::swap(a.width, b.width);
    std::swap(a.bounds, b.bounds);
}

void swap_selections(canvas& a, canvas& b)
{
    swap_lists(a.friskets, b.friskets);
    std::swap<SelectionState>(a, b);
    std::swap(a.path_mode, b.path_mode);
    std::swap(a.path_mode_alt, b.path_mode_alt);
    std::swap(a.marquee, b.marquee);
}

// Texts know whose they are.
void own_texts(canvas& document)
{
    for_each_layer_in(document, [&](cruiser& member) {
        if (auto* const text = dynamic_cast<text_cruiser*>(&member); text && text->text)
            text->text->document = &document;
    });
}

void move_lowest_layers(canvas& from, canvas& to, int count)
{
    while (count-- > 0)
        put_layer(static_cast<cruiser&>(*from.members.next), top_of(to));
}

void swap_layers(canvas& a, canvas& b)
{
    const int to_b = list_count(&a.members), to_a = list_count(&b.members);
    move_lowest_layers(a, b, to_b);
    move_lowest_layers(b, a, to_a);
    own_texts(a);
    own_texts(b);
    std::swap(a.current_layer, b.current_layer);
    a.selected_layers.clear();
    b.selected_layers.clear();
    swap_lists(a.channel_items, b.channel_items);
    std::swap(a.current_channel_item, b.current_channel_item);
}

void swap_settings(canvas& a, canvas& b)
{
    std::swap<DocumentSettings>(a, b);
    std::swap(a.flags, b.flags);
    std::swap(a.link_url, b.link_url);
    std::swap(a.paper_color, b.paper_color);
    std::swap(a.wrap_on, b.wrap_on);
    std::swap(a.wrap_kind, b.wrap_kind);
    std::swap(a.wrap_shift, b.wrap_shift);
    std::swap(a.wrap_value3, b.wrap_value3);
    std::swap(a.wrap_value4, b.wrap_value4);
    swap_lists(a.annotations, b.annotations);
}

void forget_history(canvas& document)
{
    for (UndoQueue* queue : {&document.history.undo, &document.history.redo})
        while (!queue->empty())
            queue->pop_back();
    document.removed_selection.reset();
}

} // namespace

void take_document_contents(canvas& document, canvas& other)
{
    forget_history(document);
    const bool resized = document.height != other.height || document.width != other.width;
    swap_databases(document, other);
    swap_sizes(document, other);
    swap_selections(document, other);
    swap_layers(document, other);
    swap_settings(document, other);
    if (document.thumbnails)
        thumbnail_cache_clear_all(*document.thumbnails);
    document.clone_document_stale = true;
    if (resized && document.view) {
        document.view_state.view_centre = {document.width * 0x8000, document.height * 0x8000};
        document.view->PictureResized();
    }
    invalidate_picture_rect(&document, nullptr);
}
