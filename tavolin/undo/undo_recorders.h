#pragma once

#include "bristlon/host/picture.h"
#include "platform/toolbox/types.h"
#include "tavolin/undo/undo_changes.h"

#include <cstdint>
#include <optional>

struct canvas;
struct cruiser;
struct cruiser_group;
struct mask_channel;
struct picture;
struct shape;

// What an action adds to the step that it prepared, beside the tiles that it paints. Nothing is recorded when its
// preparation made no step. For a single variable there is undo_entry_remember.

// Before the selection of a document changes; the step keeps its pixels, too.
void undo_entry_save_selection(canvas* document);

// --- Layers, groups and shapes. While an object is out of the document, the step owns it.
void undo_entry_add_object(cruiser* object);                             // it was just inserted
void undo_entry_add_removed_layer(cruiser* object);                      // takes it out of its list
void undo_entry_add_replaced_layer(cruiser& old, cruiser& made);         // also: both are shown and locked alike
void undo_entry_add_layer_move(cruiser* object);                         // it is about to change places
void undo_entry_add_layer_offset(cruiser* object, int16_t h, int16_t v); // it was moved so far
void undo_entry_add_group_refresh(cruiser_group* group);                 // its members' bounds change

// --- Layer masks and channels. The step owns what it takes.
void undo_entry_add_layer_mask(cruiser* owner);  // it was just made
void undo_entry_take_layer_mask(cruiser* owner); // leaves the layer without one
void undo_entry_add_channel(mask_channel* channel);
void undo_entry_take_channel(mask_channel* channel);

// --- Pixels and attributes that are about to change
struct LayerPixelsToSave {
    picture* target = nullptr;
    Rect rect = {};         // of the picture
    bool alias_now = false; // keep the tiles at once, not when they are first written
    bool pixels = false;
    bool depth = false;
    bool digital_wet = false;
    bool ink_colours = false; // of a liquid ink layer
};
void undo_entry_save_layer_pixels(const LayerPixelsToSave& what);
void undo_entry_save_layer_state(cruiser* object); // its bounds
void undo_entry_save_shape_attributes(shape* object);

// Before the whole document changes its size or orientation: the step keeps the databases, the document goes on
// with copies.
void undo_entry_save_geometry(canvas* document);

// How the tiles of a pattern lie beside each other.
struct TileLayout {
    WrapKind kind = WrapKind::Plain;
    int16_t shift = 0; // in pixels

    friend bool operator==(const TileLayout&, const TileLayout&) = default;
};

// The same for a canvas of another size, which covers `area` in pixels of the old one. What stands on the document
// keeps its numbers: the caller moves it. Shifted tiles stay shifted by the same part of a side.
void undo_entry_replace_canvas(canvas* document, const Rect& area);

// The same for a caller who fills the new canvas anew: it is empty. `tiles` says how they lie from now on.
void undo_entry_take_canvas(canvas* document, const Rect& area, const std::optional<TileLayout>& tiles = {});
