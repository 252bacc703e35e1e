#pragma once

#include "tavolin/undo/undo_changes.h"

struct canvas;

// The selection of a document as it was: its state and its paths. The mask stands in the document's pixels, whose tiles
// the step keeps; where nothing but the mask changes, it is kept alone.
std::unique_ptr<UndoChange> make_selection_change(canvas& document);
std::unique_ptr<UndoChange> make_mask_change(canvas& document);

// After both were exchanged, the mask and the state: the outline that marches follows the mask.
void retrace_selection(canvas& document);
