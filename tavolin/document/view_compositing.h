#pragma once

#include "bristlon/host/picture.h"
#include "platform/toolbox/quickdraw.h"
#include "tavolin/document/fixed_affine_map.h"

#include <span>

class CEmap;
struct DocumentView;
struct canvas;

// Showing documents: pieces of tiles are sampled into a view buffer along the view's mapping.

// What a piece does to the pixels of the view that it covers. `Preview` modes go through the preview tables of tonal
// effects; `Combine` modes use the procedure that was chosen for the layer.
enum class ViewMode {
    Copy = 0,
    Checkerboard = 1, // needs no source
    CopyPreview = 2,
    Combine = 3,
    CombinePreview = 4,
    MaskGrey = 5,
    MaskGreyPreview = 6,
    MaskCombine = 7,
    MaskCombinePreview = 8,
    TintProtected = 9, // where a mask is not 255
    TintShown = 10,    // where it is not 0
    DepthAdd = 11,
    DepthCombine = 12,
    Relief = 13, // shades the colours that are there by the depth
};

// Pixels of a picture, or mask values, that lie in memory.
struct view_source {
    const uint32_t* pixels = nullptr;
    const uint8_t* values = nullptr;  // 8-bit sources, and masks that weaken pixels; four times `stride` apart
    const uint32_t* second = nullptr; // a layer's pixels beside its depth
    int stride = 0;                   // words from row to row
    Point origin = {};                // the picture position of the first pixel
    Rect clip = {};                   // the picture pixels that may be read
};

// Rows of the view in memory.
struct view_target {
    uint32_t* pixels = nullptr;
    Rect bounds = {}; // window coordinates; the rows are as wide
};

struct view_piece {
    ViewMode mode = ViewMode::Copy;
    Rect area = {}; // the window pixels that this piece draws
    TNxPoint start; // the picture position, 16.16, of the first of them
    Fixed zoom = 0x10000;
    uint32_t tint = 0;
    uint16_t tint_weight = 0;
    CEmap* relief = nullptr;
};

// `row` has room for the piece's width, twice for DepthCombine.
void composite_view_rect(const view_piece& piece, const FixedAffineMap& window_to_picture, const view_source& source,
                         const view_target& target, uint32_t* row);
void composite_mask_view_rect(const view_piece& piece, const FixedAffineMap& window_to_picture,
                              const view_source& source, const view_target& target, uint32_t* row);

// --- Redrawing

// Draws a rectangle of the picture, or all of it, into its view's window. True: it could not be drawn.
bool render_view_rect(DocumentView* view, const Rect* picture_rect, RgnHandle update_region);
bool canvas_render_rect(canvas* document, const Rect* picture_rect, RgnHandle update_region = nullptr);

// Asks for a redraw of a rectangle of a picture, or of all of it.
void invalidate_picture_rect(picture_record* target, const Rect* rect);

// 256 entries each; the identity while no effect shows a preview.
struct preview_tables {
    uint8_t red[256], green[256], blue[256], mask[256];
    bool active = false;
};
preview_tables& effect_preview_tables();
