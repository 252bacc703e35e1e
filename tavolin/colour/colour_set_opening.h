#pragma once

// Colour sets in files of the painter. Their dialogs begin in one folder, which holds the shipped colours, too; scripts
// find sets there by name.

void open_color_set();
void append_color_set();
void save_color_set();

// Before another set takes the place of the one in use: the painter may want to save that. False: it stays.
bool may_replace_color_set();
