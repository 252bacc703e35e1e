#pragma once

#include "platform/toolbox/types.h"

#include <cstddef>
#include <cstdint>

class DbryEditArea;
struct canvas;

// Guides on the screen. Vertical ones have their marks on the ruler along the top, the others on the left one. In
// turned views it is the ruler that their lines cross.

void draw_guides(DbryEditArea& area);
void draw_guide_markers(const canvas& document, bool upright_ruler, const Rect& ruler);
void invalidate_guide(DbryEditArea& area, Fixed position, bool vertical); // its line and its mark

bool is_on_upright_ruler(const canvas& document, bool vertical);               // where its mark is
double guide_on_ruler(const canvas& document, double position, bool vertical); // in the window

uint32_t colour_of_new_guide(const canvas& document); // the others', where all are to have the same

// --- Commands
void toggle_guides(canvas& document);
void toggle_snap_to_guides(canvas& document);
void guide_dialog(canvas& document, size_t index, bool vertical); // position, colour and lock of one guide
