#pragma once

#include <cstdint>

// Takes back the newest step of the current document. `discard` forgets it: for actions that take back
// their own change.
void undo_last(bool discard);
void redo_last();

// Recordings that are played take back none of the painter's steps: neither those of before, nor those that are made
// while they pause.
void keep_steps_from_script();
void return_steps_to_script();

// A place in the current document's history, to which a tool or plug-in can return. It stays valid whatever
// happens to the step that it names.
using UndoMarker = uint64_t;
UndoMarker undo_marker();
// Takes back and forgets every step made since; false when there is none, or the marked step is gone.
bool undo_rollback_to(UndoMarker marker);
