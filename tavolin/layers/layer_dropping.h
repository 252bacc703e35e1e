#pragma once

struct canvas;
struct cruiser;

// Merging layers into what lies below them.

// Merges a floater, or the current layer when that is null, into the image layer that holds it. False when no such
// layer does. `keep` leaves the floater in its place.
bool drop_layer(canvas* document, cruiser* floater, bool keep);

// Merges layers into the document itself, as they show; selected ones also when they are hidden.
bool drop_selected_layers(canvas* document, bool undoable); // false: nothing was merged
void drop_all_layers(canvas* document, bool undoable);      // hidden ones go without a trace

// Merges one layer into the document, whatever is chosen. No step of Undo: the caller forgets those that there are.
void merge_without_trace(canvas& document, cruiser& item);

// As menus and tools call them: recorded in scripts.
void drop_copy(canvas& document, cruiser& floater); // which stays in its place
void drop_and_record();
void drop_current_floater(canvas& document); // when the current layer is one
void drop_floaters(canvas& document);        // also when it holds one; it is the current layer then
void drop_and_select_command();              // what was dropped is selected then
void drop_all_command();                     // unless a layer is locked
