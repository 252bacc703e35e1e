#pragma once

#include "bristlon/host/channel.h"
#include "bristlon/host/picture.h"
#include "tavolin/document/cruiser.h"

// A note that stands on a picture; `area` is in its database coordinates.
struct annotation : ListLink {
    Rect area = {};
    TNxStringUTF8 text;
};

// A document holds its selection as a rectangle, as a mask in its pixels' top byte, and as friskets.
struct SelectionState {
    bool selection_active = false;
    bool selection_is_rect = false;    // `op_rect` is the selection
    bool selection_from_paths = false; // the mask was last rendered from the selected friskets
    bool selection_is_mask = false;    // the mask holds the selection
    bool marquee_shown = false;
    bool path_mode_rests = false; // paint goes everywhere for now, and files keep `path_mode`
    Rect op_rect = {};            // what operations act on
    Rect op_rect_layer = {};      // the same, in the coordinates of the target layer
    Rect op_rect_window = {};
    Rect mask_bounds = {}; // encloses the selected pixels, or a layer's friskets
    bool feathered = false;
    int32_t feather = 0;
};

// Whatever has pixels: a document or a layer. Sizes, planes and wrapping stand in `PictureRecord`, which the
// brush engine reads too.
//
// A picture may have several owners. Each counts itself in `use_count`, the first one may leave it at 0.
struct picture : cruiser_group, PictureRecord, SelectionState {
    void Release() override;
    void SetLinkUrl(const TNxStringUTF8& url) { link_url = url; }

    int16_t use_count = 0;
    bool extendable = false; // the databases have a margin and grow with their content
    int16_t content_h = 0;   // of the content's left and top edge inside the databases
    int16_t content_v = 0;

    ListHead friskets; // selection paths; owned

    ListHead annotations;    // owned
    int16_t wrap_value3 = 0; // stored with the other wrap settings
    int16_t wrap_value4 = 0;
    ListHead mask_channels; // alpha channels in the order of their making; owned

protected:
    ~picture() override;
};
