#pragma once

struct canvas;
struct channel_item;
struct image_pyramid;
struct movie;
struct picture;
struct text_block;

// Others that know a picture, or hold a part of it, are told when it ends.

void forget_clone_source(const picture* released);            // it is no clone source any more
void forget_copied_document(const canvas* released);          // nor the source of the clipboard
void forget_carried_document(const canvas* released);         // nor in the scripts that are recorded
void forget_played_document(const canvas* released);          // nor in those that play
void reset_stroke_capture(const picture* released = nullptr); // nor painted on; null: whatever is painted on
void reset_stroke_channel(const channel_item* released);      // nor is this channel

void release_image_pyramid(image_pyramid* pyramid); // drops one use; the last one releases the pictures
void dispose_text_block(text_block* text);
void delete_movie(movie* released);
