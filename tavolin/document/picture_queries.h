#pragma once

#include "platform/toolbox/types.h"

struct DocumentView;
struct ListLink;
struct canvas;
struct picture;

// Small questions that commands and tools ask before they act.

bool has_current_layer(const picture* document);

// Copies of the marked friskets, switched off.
void collect_marked_paths(const ListLink& friskets, ListLink& copies);

// Also clears the mask and removes the friskets.
void clear_document_selection(canvas* document);

// Whole steps: how many picture pixels a window pixel covers, and the reverse; at least 1.
int view_zoom_out_factor(DocumentView* view);
int view_zoom_in_factor(DocumentView* view);

void clamp_square_origin(const picture& within, Point& origin, int size);

struct DragConstraint {
    Rect bounds = {};
    Point size = {};   // stays inside the bounds, added to the rectangle
    double aspect = 1; // width over height
    bool centred = false;
};
Rect constrain_drag_rect(Point anchor, Point point, const DragConstraint& constraint);

// --- The selection's paths, in the document's window
void invalidate_frisket_bounds();
void refresh_outline_if_friskets(DocumentView* view);
