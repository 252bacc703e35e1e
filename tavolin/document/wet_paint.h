#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>

struct canvas;
struct picture;

// Paint that is still wet and lies beside a picture's pixels.

bool has_wet_paint(const picture& owner);

// Also while a marker's stroke goes on, which dries at its end.
bool shows_wet_paint(const picture& owner);

// The dark rim that digital watercolour gets while it dries, 0 to 1.0: the same for all of it, whichever brush is
// chosen now.
Fixed wet_fringe();
void set_wet_fringe(Fixed wanted); // the picture follows

// Files keep paint wet, but not its rim: saved pictures look the same at the next start.
void load_wet_fringe();
void save_wet_fringe();

// Lays a picture's wet paint onto a run of its pixels; the position is that of its databases.
void apply_wet_paint(const picture& owner, int row, int column, int count, uint32_t* pixels);

// Lets it dry into the pixels of a document or of its layer, under an undo step of its own.
void dry_wet_paint(canvas& document, picture& owner);

// The same within the newest step, which is about the picture's pixels: whatever changes these changes what is seen.
void dry_within_step(picture& owner);
