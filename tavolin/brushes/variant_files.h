#pragma once

#include "bristlon/host/brush_variant.h"
#include "tavolin/brushes/brush_folders.h"

// Definitions of variants. What the user changes goes into a copy beside the original.

// A brush that brings its colours keeps those that the painter works with.
BrushVariant with_current_colours(BrushVariant variant);

// Replaces the file, or leaves it as it was: false.
bool write_brush_file(const std::filesystem::path& path, const std::string& bytes);

// The same. With SaveColors the current colours go into the definition.
bool write_variant_definition(const BrushVariant& variant, const std::filesystem::path& path);

// As it is, colours included. The folder of `to` exists.
bool copy_variant_definition(const std::filesystem::path& from, const std::filesystem::path& to);
bool store_variant_definition(const std::string& text, const std::filesystem::path& to); // not one that is no brush

// The user's changed copy, else the definition. On failure the variant stays as it was.
bool read_variant_definition(const BrushName& brush, BrushVariant& variant);
bool read_default_variant_definition(const BrushName& brush, BrushVariant& variant); // without changes
// As the program brought it, where the painter saved another one over it.
bool read_replaced_variant_definition(const BrushName& brush, BrushVariant& variant);

bool variant_definition_exists(const BrushName& brush);
bool variant_is_changed(const BrushName& brush);
