#pragma once

#include "platform/toolbox/types.h"

#include <string>

struct canvas;
struct cruiser;
struct cruiser_group;
struct cruiser_plugin;
struct layer;
struct picture;
struct shape;
struct text_cruiser;

// What an operation on layers adds to the newest step of the current document, before or after the change as
// said. Nothing is recorded when no step was made.

void undo_entry_save_selection(canvas* document);

void undo_entry_add_object(cruiser* object, cruiser* companion, canvas* document); // inserted just now
void undo_entry_add_removed_layer(cruiser* target, cruiser* companion);            // also takes it out of its list
void undo_entry_add_layer_move(cruiser* target);                                   // about to change places
void undo_entry_add_layer_offset(cruiser* target, int16_t h, int16_t v);
void undo_entry_add_shape_offset(shape* target, int32_t h, int32_t v);
void undo_entry_save_layer_transform(layer* target);
void undo_entry_add_group_refresh(cruiser_group* group);

struct LayerPixelsToSave {
    picture* target = nullptr;
    Rect rect = {};
    bool alias_now = false; // save the tiles at once, not when they are first written
    bool geometry = false;  // the layer's size changes too
    bool pixels = false;
    bool depth = false;
    bool wet = false;
};
bool undo_entry_save_layer_pixels(const LayerPixelsToSave& what);

void undo_entry_add_text_insert(text_cruiser* target, int16_t start, const std::wstring& text);
void undo_entry_add_text_delete(text_cruiser* target, int16_t start, int16_t length, const std::wstring& text);
void undo_entry_save_text_style(text_cruiser* target);
void undo_entry_save_text_content(text_cruiser* target);

void undo_entry_save_layer_state(cruiser* target);
void undo_entry_save_shape_attributes(shape* target);

// Before the whole document changes its size or orientation: the step keeps the databases, the document goes on
// with copies. False: nothing was saved, and the command must give up.
bool undo_entry_save_geometry(canvas* document);
