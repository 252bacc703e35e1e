#pragma once

#include "tavolin/text/text_geometry.h"

#include <cstdint>

struct canvas;
struct cruiser;
struct text_block;
struct text_cruiser;

// What stands over a text while it is edited: its frame, where it begins, the caret or what is selected, and the
// handles of its curve.

text_cruiser* current_text_layer(const canvas* document); // null: another layer is current
bool shows_text_marks(const text_block& text);            // it is selected, and a tool that edits it at hand

// The text that keys and the commands of the Edit menu go to, with the text tool at hand; null: none.
text_cruiser* edited_text(const canvas* document);

// `pixels` are those of `area`, in window coordinates.
void draw_text_marks(const canvas& document, uint32_t* pixels, const Rect& area);

// After other layers were selected, or another tool.
void refresh_text_marks(const canvas* document);

// Has the view draw the marks anew that stand over a layer, or over the texts in a group: before and after it moves.
void invalidate_text_marks(canvas& document, const cruiser& moved);

// Everything that the text and its marks may cover, in pixels of the document.
TextRect text_damage_bounds(const text_block& text);

// Redraws at its end what a change of a text touched.
class TextRedraw
{
public:
    explicit TextRedraw(text_block& changed);
    ~TextRedraw();
    TextRedraw(const TextRedraw&) = delete;
    TextRedraw& operator=(const TextRedraw&) = delete;

private:
    text_block& m_text;
    TextRect m_before;
};

// For the caret, or what is selected, alone.
void restart_caret_blink(text_block& text);
bool blink_caret(text_block& text); // true: it blinked

// Pixels of the document that one of the window stands for.
double view_pixel(const text_block& text);

// Whether a point of the document lies in the text's frame.
bool text_contains_point(const text_block& text, PlanePoint point);
size_t letter_at_point(const text_block& text, PlanePoint point); // where the caret goes
