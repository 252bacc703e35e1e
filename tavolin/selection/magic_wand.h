#pragma once

#include "platform/toolbox/types.h"
#include "tavolin/selection/selection_shapes.h"

#include <optional>

struct canvas;

// Selecting by colour. A press begins a set of colours, a drag adds to it, and the release selects.

struct WandOptions {
    int tolerance = 32; // 0 to 255, like the feather
    int feather = 0;
    bool smooth_edges = true;
    bool contiguous = true; // only what hangs together with the place of the press
};
const WandOptions& wand_options();
void set_wand_options(const WandOptions& options); // also where the interface shows them

void reset_magic_wand(); // forgets the colours and the limit

void magic_wand_begin(canvas* document, Point point);
void magic_wand_add(canvas* document, Point point);

// One undo step, recorded in scripts. `connected`: this time only what hangs together with the press.
void magic_wand_select(canvas* document, SelectionMode mode, bool connected = false);

// The wand looks only inside a rectangle of the document; none: everywhere.
void magic_wand_limit(canvas* document, const std::optional<Rect>& area);
