#pragma once

#include "nxcore/geometry/rect.h"

#include <vector>

struct EventRecord;
struct canvas;
struct cruiser;

// Choosing layers in the document's window. Points are picture points, 16.16.

struct PickedLayer {
    cruiser* layer = nullptr;
    bool text_shadow = false; // of a text, not its letters
};
PickedLayer layer_under_point(canvas& document, TNxPoint point); // a closed group, where one holds it

// All that a click there could mean, the uppermost first, also what closed groups hold.
std::vector<PickedLayer> layers_under_point(const canvas& document, TNxPoint point);

// Those that the rectangle touches; `toggle` turns the selection of each around.
void select_layers_in_rect(canvas* document, const TNxRect& area, bool toggle);

// From the press on empty canvas to the release.
void track_layer_marquee(canvas* document, const EventRecord& press);
