#pragma once

#include "bristlon/host/stroke.h"
#include "platform/toolbox/types.h"

#include <vector>

// Paint lies below a digital wash that is still wet: white would not show, red on blue would be black. So a wash dries
// where a stroke meets it, within the stroke's step of Undo. It stays wet below lines that show anyway, and where the
// selection keeps the brush out.

// Whether what the brush in hand paints between two points of the document would be lost below a wash.
bool wash_hides_stroke(const BrushSavePnt& from, const BrushSavePnt& to);
bool wash_hides_path(const std::vector<BrushSavePnt>& points);
bool wash_hides_strokes_in(const Rect& area); // of the document, anywhere

// Dries the wash now, or with the step that the stroke is about to make. Scripts hear of it: they paint without
// looking.
void dry_wash_for_stroke();

// The stroke's step was just made.
void dry_waiting_wash();
