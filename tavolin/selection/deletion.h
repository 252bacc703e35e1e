#pragma once

// Commands on the current document that take pixels away.

// The Delete key: the selected pixels go and the selection with them; without a selection, the selected layers go.
// While selection paths are adjusted, the picked ones go. Recorded in scripts.
void delete_selection();

// The Clear command: the selection stays. Without one, as delete_selection.
void clear_selection_contents();

// All of the document's own pixels become paper.
void clear_document();
