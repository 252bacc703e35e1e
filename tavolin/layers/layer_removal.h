#pragma once

struct canvas;
struct cruiser;

// Deletes the selected layers that are not locked.
void delete_selected_layers(canvas& document);

// Takes a layer out of the document, under an undo step of its own when asked.
void remove_layer(canvas* document, cruiser* removed, bool with_undo);

// After it went to another document or into a library: scripts delete it.
void remove_given_layer(canvas& document, cruiser& given);
