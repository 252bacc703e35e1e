#pragma once

#include "tavolin/masks/mask_transfer.h"

#include <string>

struct channel_item;

// How scripts keep the commands on channels: items by their kind and their place among those of that kind.

void record_new_mask(const channel_item& item);
void record_delete_mask(const channel_item& item);
void record_select_mask(const channel_item& item);
void record_chosen_channel(const canvas& document); // and whether it is shown
void record_mask_attributes(const channel_item& item);
void record_copy_mask(const channel_item& source, const channel_item& destination, bool is_new);
void record_load_selection(const channel_item& item, SelectionMode operation);
void record_load_selection_from_layer(SelectionMode operation);
void record_load_selection_from_chosen_layers(SelectionMode operation);
void record_save_selection(const channel_item& item, bool is_new, SelectionMode operation, const std::string& name);
