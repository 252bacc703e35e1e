#pragma once

#include "nxcore/strings/wide_string.h"

#include <cstdint>
#include <string>
#include <vector>

class TNxFont;
struct canvas;

// The fonts that texts can have. They stay for as long as the program runs.
const std::vector<TNxFont*>& text_fonts();               // by name
const std::vector<TNxFont*>& offered_fonts();            // each once, in however many formats it is installed
TNxFont* default_text_font();                            // null only when no font is installed
TNxFont* find_text_font(const TNxStringUTF8& full_name); // or what stands in for it; else the default one

// --- Their names in records, which may be cut there
inline constexpr size_t longest_stored_font = 63; // bytes
std::string stored_font_name(const std::string& full_name);
TNxFont* find_stored_font(const std::string& stored); // null: it isn't installed

// Looks like the default font, and bears the name of one that isn't installed, so that files keep it. Each name has
// one.
TNxFont* stand_in_for_stored_font(const std::string& stored);
void tell_missing_fonts(canvas& opened); // each once

// --- The short menu: the fonts at hand, the one chosen last on top when it had no place in it.
inline constexpr size_t most_menu_fonts = 25;
const std::vector<TNxFont*>& font_menu();

TNxFont* current_font_entry(); // what new texts get
void select_font_in_menu(TNxFont* font);
