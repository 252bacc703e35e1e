#pragma once

#include <optional>
#include <string>

struct canvas;
struct cruiser;
struct shape;

// How scripts tell what is selected: by places in the stack of layers, all of them counted from 0 at the bottom. Texts
// have an even length, and end with "~".

// Layers, and the points of shapes: "(0,1{all+}[0*{103}])~".
std::string full_selection_path_text(canvas& document);
std::string layer_selection_path_text(canvas& document);           // layers alone; "#" marks the current one
std::string item_path_text(canvas& document, const cruiser& item); // "^" is the document

// What does not fit the document is told to the user: false, or nothing. What was selected before that stays.
bool apply_full_selection_path(canvas& document, const std::string& text);
bool apply_layer_selection_path(canvas& document, const std::string& text, bool with_points);
cruiser* find_item_by_path(canvas& document, const std::string& text);

// A part of a point.
struct PointPlace {
    shape* layer;
    shape* outline; // the layer itself, or a hole in it
    int index;
    int part;
};
std::string control_point_path_text(canvas& document, const PointPlace& place);
std::optional<PointPlace> find_control_point_by_path(canvas& document, const std::string& text);

// After the painter selected something.
void record_full_selection_path(canvas& document, bool if_there = false); // played without them, it goes on
void record_item_selection_path(canvas& document, bool with_points);

// This one alone is chosen. Unlike "floating_select" it leaves what is selected of the picture, also for a shape.
void record_chosen_item(canvas& document, const cruiser& item);
