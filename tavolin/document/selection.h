#pragma once

#include "bristlon/host/picture_database.h"
#include "nxcore/lists/list_link.h"
#include "platform/toolbox/types.h"
#include "tavolin/upcalls/position_readouts.h"

#include <memory>

struct canvas;
struct picture;

// The selection of a document. Its state stands in `picture`; what it means:
//
// The selection value of a pixel is the top byte of the document's pixel: 0 selected, 255 protected, between them
// partly selected. Point tests and outlines take values below 128 as selected. A selection may be gone while its
// mask, bounds and friskets still stand: `selection_active` says whether it counts.

bool picture_has_selection(const picture* document, bool* is_rect = nullptr);
bool point_in_selection(const picture* document, Point point, bool* is_rect = nullptr);

// Ends the selection. Its mask and paths stay, so that it can come back.
void clear_selection(picture* document);
void end_selection(canvas& document); // as a part of the open undo step, and of the command that made it

// After the mask was changed: finds its outline, and shows it.
void show_new_selection(canvas* document);

// After a document got other paths: they are its selection, and show.
void show_path_selection(canvas* document);

// Leaves neither paths nor a mask, wherever one may have been left over. No undo step.
void forget_selection(canvas* document);

// Whether there is something to bring back: a selection that ended, or else the last one that was removed.
bool ended_selection_stands(const canvas& document);
bool selection_can_return(const canvas& document);

// A removed selection that can be brought back.
struct saved_selection {
    bool from_paths = false;
    bool is_mask = false;
    bool is_rect = false;
    Rect area = {}; // the part of the mask that was kept
    Rect mask_bounds = {};
    picture_database mask; // top bytes of the area
    ListHead friskets;     // owned
    canvas* document = nullptr;

    saved_selection() = default;
    ~saved_selection();
};

// `whole` keeps the mask of the whole picture, not only around the selected pixels.
std::unique_ptr<saved_selection> capture_selection(canvas* document, bool whole);
void restore_selection(const saved_selection& record);
void restore_selection_shown(const saved_selection& record);

void ensure_selection_tool();
