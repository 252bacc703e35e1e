#pragma once

#include "nxcore/geometry/rect.h"

struct canvas;
struct cruiser;
struct text_cruiser;

// An empty text on top of the document's layers, as an undo step, and makes it current. Null: there is no memory.
enum class TextAlignment { OfTool, Left };
text_cruiser* add_text_layer(canvas& document, TNxPoint place, // 16.16
                             TextAlignment alignment = TextAlignment::OfTool);

// A text that says nothing goes without a question when the painter turns to something else.
void remove_empty_text_layer(canvas& document);
bool current_text_is_empty(const canvas& document); // false when another layer is current

// The texts of an item that is in no list go to another document, or to none. Letters count in points, but stay as
// large as what lies around them.
void give_texts_to(canvas* document, cruiser& item);

// After the painter took up or put away the tools that edit texts. Asks what shall become of a text that says nothing.
void text_marks_changed(canvas* document);
