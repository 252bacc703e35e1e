#pragma once

struct picture;

// What an effect or edit acts on. The rectangles stand in the document afterwards: `op_rect` in its own
// coordinates, `op_rect_layer` in those of the target, `op_rect_window` in the view's.
struct OperationTarget {
    bool rect_only = false;    // every pixel of the rectangle, whatever the mask says
    bool layer_target = false; // the current layer, not the document
    bool mask_target = false;  // a channel or mask instead of colours
    bool whole = false;        // there is no selection
};

// Floaters are first dropped into the layer that holds them, unless `keep_floaters`.
OperationTarget get_operation_target(picture* document, bool keep_floaters = false);
