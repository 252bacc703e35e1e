#pragma once

#include "nxcore/geometry/rect.h"

struct canvas;
struct text_cruiser;

// An empty text on top of the document's layers, as an undo step, and makes it current. Null: there is no memory.
text_cruiser* add_text_layer(canvas& document, TNxPoint place); // 16.16

// After the painter took up or put away the tools that edit texts. Asks what shall become of a text that says nothing.
void text_marks_changed(canvas* document);
