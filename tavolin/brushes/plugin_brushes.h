#pragma once

#include <string>
#include <vector>

struct BrushVariant;
struct Plugin;

// Brushes that plug-ins supply a method or a stroke for. Variants name the plug-in; the numbers of its method and its
// stroke are those of this session.

std::vector<const Plugin*> plugin_methods();                    // in the order of the menus
const Plugin* find_plugin_brush(const std::string& identifier); // null: it is not installed
inline bool plugin_brush_available(const std::string& identifier)
{
    return find_plugin_brush(identifier) != nullptr;
}

// Gives a variant today's numbers. False: its plug-in is not installed.
bool plugin_renumber_by_identifier(const std::string& identifier, BrushVariant& variant);

// Makes a plug-in's method that of the current variant.
bool select_plugin_method(const std::string& identifier);

// Brings the plug-in of the current variant to work, and sends the one before home.
void set_brush_plugin_locked();
bool plugin_brush_active();
bool brush_plugin_has_options();
void brush_plugin_options();

// What a plug-in keeps in a variant.
void pack_plugin_brush_data(BrushVariant& variant);
void unpack_plugin_brush_data(BrushVariant& variant);
void unpack_plugin_floater_data(const BrushVariant& variant); // of one that makes layers
