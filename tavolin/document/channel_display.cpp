#include "tavolin/document/channels.h"

#include "platform/toolbox/events.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_mask.h"

#include <algorithm>

// Which channels are shown, and the three flags by which compositing knows it.

namespace
{

bool has_pixels(const cruiser& object)
{
    return object.type != CruiserType::Group && object.type != CruiserType::Shape && object.type != CruiserType::Text;
}

bool has_shown_channel(const picture& owner)
{
    return std::ranges::any_of(list_members<mask_channel>(owner.mask_channels), &mask_channel::shown);
}

int shown_channel_count(const canvas& document)
{
    const auto shown = std::ranges::count_if(list_members<mask_channel>(document.mask_channels), &mask_channel::shown);
    const cruiser* current = document.current_layer;
    return int(shown) + (current && current->layer_mask && current->layer_mask->shown);
}

bool is_of_layer(const channel_item& item)
{
    return item.layer != nullptr;
}

bool& shown_state(channel_item& item)
{
    return item.kind == ChannelKind::LayerTransparency ? static_cast<layer*>(item.layer)->transparency_shown
                                                       : item.channel->shown;
}

void set_composite_shown(canvas& document, bool shown)
{
    if (!shown && shown_channel_count(document) != 1) {
        SysBeep(1);
        return;
    }
    document.composite_hidden = !shown;
    update_document_channel_flags(document);
    document.UpdateView();
}

} // namespace

bool current_item_is_layer_mask(const cruiser* owner, const canvas* document)
{
    return owner->layer_mask && document->current_channel_item &&
           document->current_channel_item->channel == owner->layer_mask;
}

const mask_channel* find_shown_mask(const cruiser* owner)
{
    if (owner->layer_mask && owner->layer_mask->shown)
        return owner->layer_mask;
    if (owner->is_canvas) {
        const cruiser* current = static_cast<const canvas*>(owner)->current_layer;
        if (current && current->layer_mask && current->layer_mask->shown)
            return current->layer_mask;
    }
    if (owner->type == CruiserType::Image)
        for (const mask_channel& channel :
             list_members<mask_channel>(static_cast<const picture*>(owner)->mask_channels))
            if (channel.shown)
                return &channel;
    return nullptr;
}

bool picture_has_shown_mask(const cruiser* owner)
{
    const auto shows_mask = [](const cruiser* object) {
        return object && object->layer_mask && object->layer_mask->shown;
    };
    return shows_mask(owner) || (owner->is_canvas && shows_mask(static_cast<const canvas*>(owner)->current_layer));
}

bool channel_item_is_shown(const canvas& document, const channel_item& item)
{
    return item.kind == ChannelKind::Composite ? !document.composite_hidden
                                               : shown_state(const_cast<channel_item&>(item));
}

void set_channel_item_shown(canvas* document, channel_item* item, bool shown)
{
    if (item->kind == ChannelKind::Composite) {
        set_composite_shown(*document, shown);
        return;
    }
    const bool changed = shown_state(*item) != shown;
    shown_state(*item) = shown;
    if (is_of_layer(*item)) {
        if (shown)
            for (channel_item& other : list_members<channel_item>(document->channel_items))
                if (&other != item && is_of_layer(other))
                    shown_state(other) = false;
        update_picture_channel_flags(item->layer);
    }
    update_document_channel_flags(*document);
    if (changed)
        document->UpdateView();
}

void update_picture_channel_flags(cruiser* owner)
{
    const bool transparency =
        has_pixels(*owner) && !owner->is_canvas && static_cast<const layer*>(owner)->transparency_shown;
    const bool mask = owner->layer_mask && owner->layer_mask->shown;
    const bool channel = owner->type == CruiserType::Image && has_shown_channel(static_cast<const picture&>(*owner));
    owner->channels_shown = owner->composite_hidden = transparency || mask || channel;
    owner->channels_overlay = false;
}

int update_document_channel_flags(canvas& document)
{
    const int count = shown_channel_count(document);
    document.channels_shown = count > 0;
    document.composite_hidden = document.composite_hidden && count == 1;
    document.channels_overlay = count > 0 && !document.composite_hidden;
    return count;
}

void set_channel_solo_view(canvas& document, bool on)
{
    static bool composite_was_hidden = false;
    if (on) {
        composite_was_hidden = document.composite_hidden;
        document.channels_shown = document.composite_hidden = true;
        document.channels_overlay = false;
        return;
    }
    document.composite_hidden = composite_was_hidden;
    update_document_channel_flags(document);
}
