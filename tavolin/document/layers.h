#pragma once

#include "bristlon/host/picture_database.h"
#include "platform/toolbox/types.h"
#include "riplib/tile.h"

#include <cstdint>
#include <optional>

struct canvas;
struct cruiser;
struct cruiser_group;
struct layer;
struct picture;
struct ListLink;

// Making layers, putting them where they belong, and keeping their databases around their content.

// In pixels, of their databases: whole tiles whose places have 16 bits. Documents are smaller.
inline constexpr int longest_layer_side = INT16_MAX / tile_size * tile_size;

// What an extendable layer keeps around its document and its content.
inline constexpr int layer_margin = 50;

// What a new layer is filled with.
inline constexpr uint32_t clear_pixel = 0xFF000000;

// An image layer exactly as large as asked, unlinked; null when a side is not positive or memory runs out.
layer* new_layer(int height, int width, uint32_t fill);

// An extendable layer for content at `area` of a document, which becomes its bounds: it covers both with a margin, or
// the area alone where they lie too far apart.
// Without a document it is exactly as large as the area.
layer* new_layer_for_rect(picture* document, const Rect& area, uint32_t fill);

// The sizing steps of both, for layers of any medium. On failure the object is released: false.
bool init_layer_size(layer* object, int height, int width, uint32_t fill);
bool init_layer_for_rect(layer* object, const picture& document, const Rect& area, uint32_t fill);

// A place in the stack, right above `below`: a member of the holder, or its list for the bottom. What lies in a list of
// no group, layer or document, such as a hole of a shape, has no holder.
struct LayerPlace {
    cruiser_group* holder = nullptr;
    ListLink* below = nullptr;
};
LayerPlace top_of(cruiser_group& holder);
LayerPlace bottom_of(cruiser_group& holder);
LayerPlace right_above(cruiser& item);
LayerPlace place_of(const cruiser& item); // another item that is put there comes right below it

// Puts an object where it belongs, from wherever it was.
void put_layer(cruiser& item, const LayerPlace& place);

// The caller owns it from now on.
void take_layer_out(cruiser& item);

// Brings `bounds` in line with what the layer holds, and its mask with its document.
void layer_content_bounds(layer* object, bool skip_mask_fitting);
void fit_new_layer(canvas& document, layer& made); // the same for one that is on its way into a document

// The same after a change in place. A layer keeps its extent, which commands work within: content beyond it adds to it.
void include_layer_content(layer& object);

// The rectangle of the database around everything that a layer holds, or that it holds within an area.
std::optional<Rect> content_area(const layer& object);
std::optional<Rect> content_area(const layer& object, const Rect& within);

// The tiles, inclusive, that hold content; false when none does.
bool content_tile_bounds(const layer& object, int& top, int& left, int& bottom, int& right);

// Narrows a rectangle of the database to the pixels that differ from its constant in the bits of `mask`. False,
// and no change, when there are none.
bool shrink_to_content(picture_database database, Rect& area, uint32_t mask);

// Adds or removes tiles so that an extendable layer has room for its bounds, and 50 pixels beyond the document. False,
// and no change, when memory runs out, or when what it holds lies too far from the document.
bool grow_layer_databases(layer* object, int document_height, int document_width);
void grow_layer_to_document(layer* object);

// Databases that begin at most a tile before the layer, which is then free to go as far as it can. It grows again to
// the document afterwards.
void drop_tiles_before_layer(layer* object);

// Adds and removes tiles until the databases begin at `corner` of the document again and have that size, as when a step
// kept some of their tiles. Nothing happens where tiles would have to be cut.
void give_databases_place(layer& object, Point corner, int height, int width);

// In database coordinates. Without `whole_pixels` every pixel keeps its top byte.
void fill_picture_rect(picture* target, const Rect& area, uint32_t colour, bool whole_pixels, bool show_progress);
void copy_picture_rect(Rect area, int to_h, int to_v, uint32_t mask, picture* source, picture* destination);
