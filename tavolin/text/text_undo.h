#pragma once

#include <cstddef>
#include <string>

struct text_cruiser;

// What steps record of a text, beside the layer itself. Called before the change.
void undo_entry_save_text_style(text_cruiser& layer);   // and where it stands
void undo_entry_save_text_content(text_cruiser& layer); // its curve, and where it stands
void undo_entry_add_text_insert(text_cruiser& layer, size_t start, const std::wstring& inserted);
void undo_entry_add_text_delete(text_cruiser& layer, size_t start, size_t end);
