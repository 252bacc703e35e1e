#pragma once

struct CommandRequest;
struct canvas;

// The arrow keys move what is selected, by pixels of the window: layers, and without a layer the outline of the
// selection. A key that is held down makes one undo step.
void move_selection(const CommandRequest& request, int dh, int dv);

// By pixels of the document; the pixels below stay. False: it would lie outside. Recorded in scripts.
bool translate_selection(canvas* document, int dh, int dv, bool same_step = false);
