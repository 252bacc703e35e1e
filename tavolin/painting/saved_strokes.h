#pragma once

#include <cstdint>
#include <string>
#include <vector>

struct RecordedStroke;

// Recorded strokes that the painter keeps by name, to paint them again with any brush. They lie in a resource file; the
// Strokes menu lists them.

std::vector<std::string> saved_stroke_names();
bool load_stroke_by_name(const std::string& name); // becomes the recorded stroke; false: missing or damaged

void build_strokes_menu();
bool choose_stroke_item(int16_t menu_id, int16_t item); // false for other menus

// --- Commands
void save_stroke();        // asks for its name
void delete_stroke_item(); // the one that is checked in the menu
