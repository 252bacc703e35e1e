#pragma once

#include "tavolin/brushes/brush_folders.h"
#include "tavolin/upcalls/brush_feedback.h"

#include <functional>

struct BrushVariant;

// The painter works with one brush at a time: a variant of a category of a library.

BrushName current_brush();

// What lists of brushes show. Labels are the names in the painter's language.
struct BrushListItem {
    std::string name;
    std::string label;
};
std::vector<BrushListItem> current_brush_categories();
std::vector<BrushListItem> current_brush_variants();
std::vector<BrushListItem> brush_variants_of(const std::string& category); // of the current library
bool can_use_brush(const BrushName& brush); // not a damaged one, or one whose plug-in is missing
std::string current_brush_label();          // of the variant

// Start-up step: the brush that was used last, else the first good one. False when there is no library.
bool select_start_brush();

// `report` tells the painter what is missing. On failure everything stays as it was.
bool open_brush_library(const std::string& library, bool report);

// Without a variant, the one that was used last in the category. False when there is no such brush; then the first one
// of the category becomes current.
bool select_brush_variant(const std::string& category, const std::string& variant = {});
bool select_library_category_variant(const BrushName& brush, bool report);

// One that the program itself asks for. Its library is the current one, or the shipped one if that lacks the brush.
BrushName brush_of_program(const std::string& category, const std::string& variant = {});

void choose_current_brush_library(); // in place of the painter's choice, which may be missing

// Gives the current brush other values, as if the painter had set them: scripts tell it.
void change_current_variant(const BrushVariant& values);

// Changes of the current variant are kept beside its definition whenever another brush is chosen, and at the end.
void save_current_variant();
void leave_variant_as_kept();   // what changed since it was chosen, or kept, goes when another brush is chosen
bool restore_default_variant(); // forgets them
bool reload_current_variant();  // as it was last kept
void forget_variant_changes(const BrushName& brush); // without loading it again

void tell_brush_listeners();

// Step of the program's end: what select_start_brush comes back to, which need not be the current brush.
void save_last_brush(const BrushName& brush);
