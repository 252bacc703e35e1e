#pragma once

#include <cstdint>

struct canvas;

// Commands on the current document that take pixels away.

// The Delete key: the selected pixels go and the selection with them; without a selection, the selected layers go.
// While selection paths are adjusted, the picked ones go. Recorded in scripts.
void delete_selection();

// The Clear command: the selection stays. Without one, as delete_selection.
void clear_selection_contents();

// Before selected pixels of the current layer go. A placed picture becomes plain pixels, as for effects: else it would
// show them again with its next transform. Scripts that play do this where it was recorded. False: the painter keeps it
// as it is.
bool commit_before_erasing(canvas& document);

// All of the document's own pixels become paper. False: they are, and nothing is selected.
bool clear_document(canvas& document);
bool clear_picture(); // the painter's command, recorded in scripts

// The selected pixels of the document or its current layer go, and the selection with them; without one, all of a layer
// of watercolour or ink. The opcode names the undo step.
void cut_pixels(canvas& document, uint16_t opcode);
