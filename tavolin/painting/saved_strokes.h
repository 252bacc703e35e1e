#pragma once

#include "tavolin/engine/stroke_points.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

struct RecordedStroke;

// Recorded strokes that the painter keeps by name, to paint them again with any brush. They lie in a resource file; the
// Strokes menu lists them.

std::vector<std::string> saved_stroke_names();
std::wstring shown_stroke_name(const std::string& name);                   // in the painter's language
std::optional<StrokePointList> read_saved_stroke(const std::string& name); // centred; nothing: missing or damaged
bool load_stroke_by_name(const std::string& name);                         // becomes the recorded stroke

void build_strokes_menu();
bool choose_stroke_item(int16_t menu_id, int16_t item); // false for other menus

// --- Commands
void save_stroke();        // asks for its name
void delete_stroke_item(); // the one that is checked in the menu
bool stroke_item_is_checked();
