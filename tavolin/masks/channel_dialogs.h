#pragma once

struct canvas;
struct channel_item;

// What the painter is asked about channels. Cancelling changes nothing.

void load_selection_dialog();
void save_selection_dialog();
void copy_mask_dialog(); // the current channel, into a new or another one

void edit_channel_item_attributes(channel_item* item); // of an alpha channel
void edit_current_channel_attributes();
void layer_mask_options_command(); // of the current layer's mask
