#pragma once

#include "bristlon/host/picture.h"

#include "platform/toolbox/quickdraw.h"
#include "tavolin/upcalls/document_looks.h"

#include <span>

struct DocumentView;
struct canvas;

// Redrawing documents in their windows.

// Draws a rectangle of the picture, or all of it, now. `update_region`, in window coordinates, limits it further.
// True: it could not be drawn.
bool render_view_rect(DocumentView* view, const Rect* picture_rect, RgnHandle update_region = nullptr);
// The same for parts of the window, such as scrolling uncovers.
bool render_window_rects(DocumentView* view, std::span<const Rect> areas);

// Draws a part of the picture from all of its pixels, however long it takes.
void refine_view(DocumentView& view, const Rect& picture_rect);

// Whether views that show a picture reduced average its pixels; a preference.
bool& averaged_zoomed_out_views();

// Colours and mask values as an effect that is being set up would leave them.
struct PreviewTables {
    uint8_t red[256], green[256], blue[256], mask[256];
    bool active = false; // else all four are the identity
};
PreviewTables& effect_preview_tables();
