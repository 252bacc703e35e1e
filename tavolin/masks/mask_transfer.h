#pragma once

#include "platform/toolbox/types.h"
#include "tavolin/selection/selection_mode.h"

#include <cstdint>

struct canvas;
struct channel_item;
struct layer_mask_channel;
struct mask_channel;
struct picture;
struct PictureRecord;

// Moving values between a document's selection and its channels, and small operations on channels.

// The selection of a rectangle into a channel, and a whole channel into the selection. False when the pixels cannot
// be had.
bool mask_to_channel(const picture& document, mask_channel& channel, const Rect& area, SelectionMode operation);
bool channel_to_mask(picture& document, const mask_channel& channel, SelectionMode operation);

// What a layer's mask shows is what is selected, and the reverse.
void copy_layer_mask_to_selection(canvas& document, const layer_mask_channel& mask, SelectionMode operation);
void selection_to_layer_mask(const canvas& document, layer_mask_channel& mask, SelectionMode operation);

// What a layer covers.
void layer_to_selection(canvas& document, const picture& covering, SelectionMode operation);

// The value in the top byte. The first takes 16.16 positions, with pixel centres at a half.
uint32_t sample_channel_bilinear(const PictureRecord* owner, const mask_channel* channel, Fixed x, Fixed y);
uint32_t sample_channel_nearest(const PictureRecord* owner, const mask_channel* channel, int x, int y);

// As a whole, with the document.
void flip_channel_horizontal(const canvas& document, mask_channel* channel);
void flip_channel_vertical(const canvas& document, mask_channel* channel);
