#pragma once

struct cruiser;
struct cruiser_group;
struct layer;
struct text_block;

// Texts as plain content.

// Image layers that look like the letters and their shadow, in no list yet; null for what the text does not have.
// False when memory runs out.
struct TextImages {
    layer* letters = nullptr;
    layer* shadow = nullptr;
    bool shadow_below = true;
};
bool render_text_to_layers(const text_block& text, TextImages& made);
layer* render_shaded_text(const text_block& text); // with its shadow inside, as one layer; null likewise

// The same as one item: a group where there are both. Null: no memory, or nothing but blanks.
cruiser* text_as_layers(const text_block& text);

// The outlines of the letters and of their shadow: a group of shapes in no list, the caller's. Null: no memory.
cruiser* text_as_shapes(const text_block& text);

// Both on the current layer, when it is a text; undoable and recorded. Only sharp texts become shapes.
void convert_text_to_layers();
void convert_text_to_shapes();
bool text_is_blurred(const text_block& text);
