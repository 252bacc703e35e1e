#pragma once

// Commands on the channel or layer mask that is being edited. While the colours are, they act on the selection.
void clear_current_mask();  // all of it, whatever is selected
void invert_current_mask(); // as far as the selection allows
