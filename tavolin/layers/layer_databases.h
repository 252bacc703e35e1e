#pragma once

#include "bristlon/host/picture_database.h"
#include "platform/toolbox/types.h"

#include <functional>

struct layer;

// Another size for the databases of a layer.
struct LayerDatabases {
    int height = 0, width = 0;
    Point origin; // of their first pixel, in the document

    // Take over what the old ones hold. They begin with their constant values; false gives up.
    std::function<bool(int plane, const picture_database& from, const picture_database& to)> fill_plane;
    std::function<bool(const picture_database& from, const picture_database& to)> fill_channel;
};

// All of them, or none: false. The newest undo step keeps the old ones with bounds, paths, notes and the mask of the
// layer, which the caller then brings in line.
bool replace_layer_databases(layer& object, const LayerDatabases& wanted);

// Paths and notes of a layer, whose places count from its databases.
void move_outlines(layer& object, int dh, int dv);

// The databases cover an area of the document from now on: what lies outside of it is cut off.
bool set_layer_area(layer& object, const Rect& area);

// Pixels and relief, with their size and place in the document.
void exchange_pixels(layer& a, layer& b);
