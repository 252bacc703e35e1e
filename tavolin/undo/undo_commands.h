#pragma once

#include <cstdint>

struct canvas;

// Takes back the newest step. `discard` forgets it: for actions that take back their own change.
void undo_newest_step(canvas& document, bool discard);

// The commands, for the current document.
void undo_last(bool discard);
void redo_last();

// Recordings that are played take back none of the painter's steps: neither those of before, nor those that are made
// while they pause.
void keep_steps_from_script();
void return_steps_to_script();

// A place in a document's history, to which a tool or plug-in can return. It stays valid whatever happens to the step
// that it names.
using UndoMarker = uint64_t;
UndoMarker undo_marker(const canvas& document);
UndoMarker undo_marker(); // of the current one
// Takes back and forgets every step made since; false when there is none, or the marked step is gone.
bool undo_rollback_to(canvas& document, UndoMarker marker);
bool undo_rollback_to(UndoMarker marker);
