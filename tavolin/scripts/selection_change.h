#pragma once

#include "tavolin/scripts/undo_changes.h"

struct canvas;

// The selection of a document as it was: its state and its paths. The mask stands in the document's pixels: either the
// step keeps their tiles, or the paths render it anew.
enum class SelectionMask { InTiles, FromPaths };
std::unique_ptr<UndoChange> make_selection_change(canvas& document, SelectionMask mask);
