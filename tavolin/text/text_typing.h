#pragma once

#include <cstdint>

struct EventRecord;
struct canvas;
struct text_cruiser;

// Keys for the text of the current layer, while that is selected.

// With the text tool every key that is no command belongs to the text, and so do those that wait behind it. True:
// taken.
bool text_key_down(const EventRecord& event);

// Keys are commands again, until the text is clicked. False: none was edited.
bool leave_edited_text();

// The layer is called what it says.
void name_layer_from_text(text_cruiser& layer);

void text_layer_insert(canvas* document, wchar_t character);
void text_layer_line_break(canvas* document);
void text_layer_delete(canvas* document);         // what is selected, or the letter before the caret
void text_layer_delete_forward(canvas* document); // or the one behind it

enum class CaretKey : uint8_t { Home = 1, End = 4, Left = 28, Right = 29, Up = 30, Down = 31 };
enum class CaretStep { Letter, Word }; // by words, Home and End go to the ends of the text
void text_layer_move_caret(canvas* document, CaretKey key, CaretStep step = CaretStep::Letter);
void text_layer_extend_selection(canvas* document, CaretKey key, CaretStep step = CaretStep::Letter);
void text_layer_delete_word(canvas* document, CaretKey towards); // Left or Right; or what is selected
