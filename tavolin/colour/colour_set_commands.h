#pragma once

#include "tavolin/colour/colour_set.h"

#include <optional>
#include <span>

struct canvas;

// What menus, palette and scripts do with the colour set. A locked set is not changed; the painter is told.

bool may_edit_color_set();
void append_square(ColourSquare square);

bool new_empty_color_set(); // false: the painter wants to keep the old one
void new_color_set_from_colors(std::span<const uint32_t> colours);
void new_color_set_from_image(canvas& document);
void new_color_set_from_layer(canvas& document);
void new_color_set_from_selection(canvas& document);
void new_color_set_from_mixer();

void add_color_to_set(uint32_t rgb);
void add_current_color_to_set();
void add_mixer_color_to_set();
void store_square(int index); // the current colour, and how the brush varies it
void take_square(int index);  // back
void rename_color_set_entry(int index);
void delete_selected_square();

int selected_square(); // -1: none
void select_square(int index);
void reveal_square(int index); // selects it; the list scrolls to it
void show_squares_from_the_top();
std::optional<int> square_to_reveal(); // asked by the list, which is told once

void sort_color_set(ColourOrder order);
void set_square_size(int width, int height);
void toggle_color_set_grid();
void toggle_color_set_names();
void toggle_color_set_lock();

// Dialogs
void find_color();
void choose_square_size();
