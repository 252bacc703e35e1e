#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>
#include <span>
#include <string>
#include <vector>

struct canvas;
struct cruiser_plugin;
struct layer;
struct picture;
struct PictureRecord;
struct Plugin;

// Layers whose pixels plug-ins make. Without its plug-in a layer looks as it did, and keeps what the plug-in knows of
// it for the day when it is there again.

cruiser_plugin* new_plugin_layer(canvas& document, const Rect& area); // clear; null when memory runs out

// A new one on top of the current document, as a step of Undo. False: the plug-in or the painter did not want it.
bool make_plugin_layer(const Plugin& plugin);

// Asks its plug-in; null: it has none that could be asked.
const Plugin* plugin_with_options(const cruiser_plugin& object);
bool change_plugin_layer(canvas& document, cruiser_plugin& object);

// After it took another size within the newest step of Undo, which brings the plug-in's data back, too. Rows and
// columns at each side; below 0 they were cut off.
void plugin_floater_resize(canvas& document, cruiser_plugin& object, const Rect& added);

// The same by the plug-in itself, for a layer that it is asked about or that stands in a document. 0, or an error code.
int resize_own_layer(PictureRecord* object, int top, int left, int bottom, int right);

// Where a plug-in's layer stands in the document: itself, or the layer that it is going to replace.
const picture* layer_in_document(PictureRecord* object);

// The current layer becomes the picture again from which its plug-in made it.
void revert_to_original();

// Before drawing, when something below it has changed.
void update_plugin_layer(canvas& document, cruiser_plugin& object);

// Once for every plug-in of a document that is read.
void tell_missing_plugin(const std::string& identifier);

// The block of native documents that stands before the layer's own pixels. The flags tell which records follow.
struct StoredPluginLayer {
    bool has_picture = false;
    bool has_source = false;
    std::string plugin;
    uint32_t flags = 0;
    std::vector<uint8_t> places; // four numbers of the plug-in's
    std::vector<uint8_t> settings;
};
StoredPluginLayer plugin_layer_from_data(std::span<const uint8_t> block);
std::vector<uint8_t> plugin_layer_data(const cruiser_plugin& object);
void take_plugin_data(cruiser_plugin& object, const StoredPluginLayer& stored);
