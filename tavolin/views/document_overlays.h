#pragma once

#include "platform/toolbox/types.h"

class DbryEditArea;
struct canvas;

// What lies over a picture in its window: handles of layers, outlines, rulers, guides, and the marks of the tools. It
// is drawn in the current port, inverted for the most part, whenever the picture below it has been drawn anew.
void draw_document_marks(DbryEditArea& area);

// Marks that stand still while the picture scrolls, or reach beyond it.
bool window_marks_need_whole_view(const canvas& document);
