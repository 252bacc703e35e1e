#pragma once

#include "platform/toolbox/types.h"

#include <vector>

class DbryEditArea;
struct canvas;

// What lies over a picture in its window: corners of the chosen layers, and the marks of the tools. It is drawn
// inverted, whenever the picture below it has been drawn anew.
void draw_document_marks(DbryEditArea& area);

// The chosen layers, while the layer adjuster shows them; pixels of the document.
std::vector<Rect> layers_to_mark(const canvas& document);

// Marks that reach beyond the picture.
bool window_marks_need_whole_view(const canvas& document);
