#pragma once

#include "bristlon/host/channel.h"
#include "platform/toolbox/menus.h"

struct canvas;
struct cruiser;
struct picture;

// Alpha channels of documents and layers, and the Channels list that names them: the composite first, then the
// current layer's mask, its channels, and the document's channels.

inline constexpr int max_picture_channels = 32;

// --- Channels. A picture owns its own. An empty name gives a numbered one; null when there is no room for more.
mask_channel* new_mask_channel(canvas* naming_document, picture* owner, const TNxStringUTF8& name);
TNxStringUTF8 make_default_channel_name(canvas* naming_document, const cruiser* owner, bool layer_form);
void dispose_mask_channel(mask_channel* channel);
void remove_mask_channel(canvas* document, mask_channel* channel);
void dispose_picture_channels(picture* owner);

// --- Items of a document's list. `name` comes back as it was given to the item.
channel_item* new_channel_item(canvas* document, cruiser* owner, ChannelKind kind, TNxStringUTF8& name,
                               mask_channel* channel);
void remove_channel_item(canvas* document, channel_item* item);
void select_channel_item(canvas* document, channel_item* item);

// What an item stood for, to find its successor after the list was rebuilt.
struct RememberedChannel {
    ChannelKind kind = ChannelKind::Composite;
    const cruiser* layer = nullptr;
    const mask_channel* channel = nullptr;
};
RememberedChannel remember_channel_item(const canvas* document);
void reselect_channel_item(canvas* document, const RememberedChannel& wanted);

int channel_item_count(const canvas* document);
channel_item* channel_item_at_row(const canvas* document, int row); // from 0

// Indices count from 1, among the items of one kind where a kind is given.
channel_item* find_channel_item(const canvas& document, ChannelKind kind, int index);
int channel_item_index(const canvas& document, const channel_item& item); // -1: not in the list
channel_item* get_channel_by_index(const canvas& document, int index, bool skip_layer_items);

// All of the current document but the composite; gives the place of the current one, or 0.
int append_channel_menu_items(MenuHandle menu);

bool current_item_is_layer_mask(const cruiser* owner, const canvas* document);
bool picture_has_shown_mask(const cruiser* owner);
const mask_channel* find_shown_mask(const cruiser* owner);

// --- Eyes, and the display flags that follow from them
bool channel_item_is_shown(const canvas& document, const channel_item& item);
void set_channel_item_shown(canvas* document, channel_item* item, bool shown);
void update_picture_channel_flags(cruiser* owner);
int update_document_channel_flags(canvas& document); // the number of shown channels
void set_channel_solo_view(canvas& document, bool on);

// On the current document: after any change of layers, masks or channels; and before the list is drawn.
void refresh_channels_palette();
void sync_channels_palette();

// --- Rows of values. `byte` tells which byte of each word takes part.
void channel_get_mask(const mask_channel* channel, int row, int column, int count, uint32_t* words, int byte);
void channel_get_mask_packed(const mask_channel* channel, int row, int column, int count, uint8_t* values);
void channel_put_mask(mask_channel* channel, int row, int column, int count, const uint32_t* words, int byte);
uint8_t channel_value_beyond(canvas& document, const mask_channel& channel); // of what is added around the document
