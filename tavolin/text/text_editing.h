#pragma once

#include "tavolin/text/text_placement.h"

#include <string>

struct text_cruiser;

// Changes of a text at its caret. Each is an undo step and recorded, and shows at once.

void type_into_text(text_cruiser& layer, wchar_t code);
bool delete_text_backward(text_cruiser& layer); // the selection, else what stands before the caret
bool delete_text_forward(text_cruiser& layer);  // or behind it
void paste_text_string(text_cruiser& layer, const std::wstring& string);
void clear_text(text_cruiser& layer); // the selection
void cut_text(text_cruiser& layer);
void copy_text(const text_cruiser& layer);
void paste_text(text_cruiser& layer);
void select_all_text(text_cruiser& layer);

// A message about letters that the font lacks would swallow the next keys: it waits until the painter stops typing.
bool typing_has_paused(const text_cruiser& layer);
bool tell_missing_letters(text_cruiser& layer); // false: there are none, or the painter knows

void select_in_text(text_cruiser& layer, size_t start, size_t end); // shows it; not recorded
// From the end that stays when keys go on, to the one that they move.
void extend_selection_in_text(text_cruiser& layer, size_t anchor, size_t end);
