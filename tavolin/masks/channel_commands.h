#pragma once

#include "nxcore/strings/wide_string.h"
#include "tavolin/masks/mask_transfer.h"

#include <cstdint>

struct canvas;
struct channel_item;
struct cruiser;

// Commands on channels. Each makes one undo step, and scripts know it.

void new_alpha_channel(canvas& document);
void delete_channel(canvas& document, channel_item* item); // or layer mask
void delete_current_channel(canvas& document);
void copy_channel(canvas& document, channel_item* destination); // values of the current one; null: into a new channel
void click_channel_item(canvas& document, channel_item* item, bool on_eye);
void paint_channel_item(canvas& document, channel_item* item); // from now on; only the picture is shown with it

// The channel's values become the transparency of the current layer.
void copy_channel_to_layer(canvas& document);

// What the overlay of a channel looks like, and which way round it is stored.
struct ChannelAttributes {
    TNxStringUTF8 name;
    uint32_t color = 0;
    uint16_t opacity = 0;
    bool view_masked = false;

    friend bool operator==(const ChannelAttributes&, const ChannelAttributes&) = default;
};
ChannelAttributes attributes_of(const channel_item& item);

// A layer mask keeps its name.
void set_channel_attributes(canvas& document, channel_item& item, const ChannelAttributes& wanted);

// --- For other commands: a new channel with its item, in an undo step that goes on (null: none, and the painter knows
// why); and what follows every change of channels. Items are not valid behind it.
channel_item* add_alpha_channel(canvas& document, const TNxStringUTF8& name, int16_t opcode);

// --- Between channels and the selection
void load_selection_from_channel(canvas* document, channel_item* item, SelectionMode operation);
void load_selection_from_layer(canvas* document, cruiser* source, SelectionMode operation);
void load_layer_mask_as_selection(canvas& document);

// Null: into a new channel, which without a name gets a numbered one.
void save_selection_to_channel(channel_item* item, const TNxStringUTF8& name, canvas* document,
                               SelectionMode operation);
mask_channel* save_selection_to_new_channel(canvas* document); // for files: no undo step, no record
