#pragma once

#include "bristlon/host/brush_variant.h"
#include "tavolin/brushes/brush_folders.h"

#include <optional>
#include <string>

// What a painter changes in the libraries on disk. All of it goes into the user's folder: shipped definitions stay.
// Functions ask before something is lost. False: the painter refused, or it could not be done; then all is as before.

// The current brush, as it is now, under a name of its current category; it is the current one afterwards.
bool save_variant_as(const std::string& name, bool with_colours);
bool category_has_room(); // otherwise the painter is told

// A brush that is in no library any more, under the name that it had: in its old category, else in the one in use. Asks
// first. Nothing: the painter refused, or it could not be written.
std::optional<BrushName> save_lost_variant(const BrushName& brush, const BrushVariant& variant);

// A shipped brush of the same name comes back. Shipped brushes themselves stay.
bool current_variant_can_go();
bool delete_current_variant();

// The changes of the current brush become its definition.
bool set_default_variant();

// Forgets the changes of all brushes of the current library.
bool restore_all_variants();

bool copy_variant_to(const std::string& category);

// A new category of the current library that holds the current brush. The selected rectangle becomes its picture.
bool capture_brush_category(const std::string& name);
bool selection_makes_category_picture(); // otherwise the painter is told what to do
