#pragma once

#include "tavolin/document/owned_cruiser.h"

#include <vector>

struct canvas;
struct layer;

// Turning layers of other kinds into image layers that look the same.

// Within the newest undo step: the new layer gets the place of the old one, its state in the list, and becomes current
// if that was. When it is hidden or locked later, so is the old one that Undo brings back.
void put_in_place_of(canvas& document, cruiser& old, cruiser& made);

// The same for what several layers have become, in the place of the last one: Undo brings all of them as they were.
void put_in_place_of_several(canvas& document, cruiser& last, cruiser& made);

// The layers and groups that a document has now, for as long as this lives: what is put in the place of one counts as
// that one.
class FollowedLayers
{
public:
    explicit FollowedLayers(canvas& document);
    ~FollowedLayers();
    FollowedLayers(const FollowedLayers&) = delete;
    FollowedLayers& operator=(const FollowedLayers&) = delete;

    bool Has(const cruiser& item) const;
    bool IsIn(const canvas& document) const { return &document == &m_document; }
    void PutInPlaceOf(const cruiser& old, const cruiser& made);

private:
    const canvas& m_document;
    std::vector<const cruiser*> m_layers; // also those that were replaced: Undo may bring them back
};

// A layer that the program made by itself, for a stroke or a moved selection, becomes part of the frame that a movie
// shows, and of no other. Whoever follows the document's layers takes it away himself.
void leave_to_frame(const canvas& document, cruiser& made);

// The same as put_in_place_of for what looks like the old one: it also gets its mask, its link, and whether it is
// hidden or locked. Groups have no masks of their own: all their members get it. False: no memory, and the old one
// stays.
bool replace_with_image(canvas& document, cruiser& old, OwnedCruiser<cruiser> made);

// How an item looks without its own mask, as a layer that is in no list yet; what is hidden altogether is drawn as if
// it were shown. Null: no memory.
layer* image_of_drawing(canvas& document, cruiser& object);

// Groups, shapes, texts, plug-in layers, wet ones and those that show a placed or transformed source. Image layers of
// their own stay as they are. Tells the user when it fails.
void convert_selected_layers();
void convert_current_layer();

// The same for one layer, under an undo step of its own, for commands that need one layer of pixels: fill and stroke of
// a shape stay together. False when it fails.
bool commit_dynamic_layer(cruiser* object);

// Scripts cannot do again what a plug-in did to the current layer: playing only makes a step of Undo.
void record_step_of_plugin_layer();
