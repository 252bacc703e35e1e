#pragma once

#include "bristlon/host/channel.h"
#include "platform/toolbox/types.h"

#include <memory>

struct canvas;
struct cruiser;
struct layer;
struct painted_mask;
struct picture;

// A layer's mask scales its opacity: 255 leaves a pixel, 0 hides it.
//
// The mask follows its layer lazily: after the layer moved or grew, `sync_layer_mask_geometry` brings it in line.
// Rectangles are in document coordinates unless said otherwise.
struct layer_mask_channel : mask_channel {
    bool stored_flag = true;
    bool mask_enabled = true;
    uint8_t outside_value = 255;
    Rect mask_origin = {}; // the layer's bounds when the mask was last brought in line
    Rect mask_area = {};   // what the database covers, relative to the corner of `mask_origin`

    // What it was pulled from, along with a layer that shows another picture: see `transforms/reference_masks.h`.
    std::shared_ptr<const painted_mask> painted;
};

// --- Geometry
Rect mask_channel_get_bounds(const layer_mask_channel& mask);
Rect layer_mask_painted_area(const layer_mask_channel& mask);   // around what differs from the outside value
Rect layer_mask_origin_in_mask(const layer_mask_channel& mask); // the layer's bounds in the mask's database
void layer_mask_scale_geometry(layer_mask_channel& mask, double horizontal, double vertical);
bool sync_layer_mask_geometry(cruiser* owner, const Rect& container, bool force);
bool set_layer_mask_area(layer_mask_channel& mask, const Rect& area); // what lies beyond it is cut off
void flip_layer_mask_horizontal(layer_mask_channel& mask, int column);
void flip_layer_mask_vertical(layer_mask_channel& mask, int row);
void rotate_layer_mask(layer_mask_channel& mask, double radians, Rect& area, uint8_t fill);
void scale_layer_mask(layer_mask_channel& mask, double horizontal, double vertical);

// The values from a place of the document on, row by row, as many as the block is large.
void read_layer_mask_block(const layer_mask_channel& mask, const Rect& block, uint8_t* values);

// Within an area, but for differences of `rounding`.
bool is_same_mask(const layer_mask_channel& a, const layer_mask_channel& b, const Rect& area, int rounding = 0);

// --- Lifetime. A mask belongs to its layer, or to the undo step that took it away.
bool create_layer_mask_channel(cruiser* owner, const Rect& area, const Rect& container, uint8_t outside_value);
bool create_layer_mask_covering(cruiser* owner, const Rect& container, uint8_t outside_value);
void free_layer_mask(cruiser* owner);
void dispose_detached_layer_mask(layer_mask_channel* mask);
layer_mask_channel* duplicate_layer_mask(const layer_mask_channel& mask); // null when memory runs out
bool copy_layer_mask(const cruiser* source, cruiser* destination, const Rect& container);

// While it lives, a layer has no mask. That comes back, also when memory runs out meanwhile.
class MaskPutAside
{
public:
    explicit MaskPutAside(cruiser& owner);
    ~MaskPutAside();
    MaskPutAside(const MaskPutAside&) = delete;
    MaskPutAside& operator=(const MaskPutAside&) = delete;

private:
    cruiser& m_owner;
    layer_mask_channel* const m_mask;
};
