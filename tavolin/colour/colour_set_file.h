#pragma once

#include "tavolin/colour/colour_set.h"

// Colour sets are text files: some lines about the layout, then a line for each colour.

struct ColourSetText {
    ColorSet set;
    int wrong_line = 0; // counted from 1; 0: all are right
};
ColourSetText parse_color_set(const std::string& text);
std::string format_color_set(const ColorSet& set);
void tell_wrong_line(const ColourSetText& read); // to the painter

std::optional<ColourSetText> read_color_set_file(const std::wstring& path); // none: it cannot be read
bool write_color_set_file(const ColorSet& set, const std::wstring& path);   // false: the old file is as it was

// The set that was open last stays in the workspace.
void open_current_color_set();
bool save_current_color_set();   // when it was changed; false: it cannot be written
bool keep_unchanged_color_set(); // that a file of the painter's has as well
