#pragma once

#include "tavolin/upcalls/brush_feedback.h"

// A room for making brushes: scratch paper, the controls of the brush, and samples to choose from. The painter's
// documents, palettes, menus and keys wait meanwhile, and are as before when it closes.

void show_brush_creator(); // opens it, or brings it back
