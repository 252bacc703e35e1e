#pragma once

struct canvas;
struct channel_item;

// What the painter is asked about channels. Cancelling changes nothing.

void load_selection_dialog(canvas& document);
void save_selection_dialog(canvas& document);
void copy_mask_dialog(canvas& document); // the current channel, into a new or another one

void edit_channel_item_attributes(canvas& document, channel_item* item); // of an alpha channel
void edit_current_channel_attributes(canvas& document);
void layer_mask_options_command(canvas& document); // of the current layer's mask
