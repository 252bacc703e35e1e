#pragma once

#include "tavolin/document/frisket.h"
#include "tavolin/selection/selection_mode.h"
#include "tavolin/undo/document_change.h"

class DocumentChange;
struct canvas;

// Selections that are made of paths. The mask is rendered from them, so they can be moved, reshaped and taken apart
// without loss. Each call makes one undo step and one record in scripts.

// Opcodes that name the undo steps.
enum class PathStep : int16_t {
    Rectangle = 25,
    Lasso = 234,
    Oval = 239,
    Moved = 240,
    Rotated = 248,
    Scaled = 249,
    Skewed = 250,
    Deleted = 251,
    Polygon = 345,
};

// False: nothing was selected. What both selections share is kept as a mask, without paths.
bool select_path(canvas* document, OwnedFrisket path, SelectionMode mode, PathStep step);

// A mask becomes paths around its edge; no change when there are some already. False: there is no selection.
bool convert_selection_to_path(canvas* document);

// Moves every point of the picked paths.
void reshape_picked_paths(canvas* document, const PointChange& change, PathStep step);
void copy_picked_paths(canvas* document, const PointChange& change); // the copies change, and are picked then
void delete_picked_friskets(canvas* document);

// After the paths themselves changed: the mask follows, the change is complete, and scripts get the result of `step`.
void finish_path_change(DocumentChange& change, canvas* document, int16_t step);

// The same, unless no pixel is selected any more. False: the change is still open, to be taken back.
bool finish_path_change_that_selects(DocumentChange& change, canvas* document, int16_t step);
