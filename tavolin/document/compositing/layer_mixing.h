#pragma once

#include "tavolin/document/compositing/compositing_passes.h"
#include "tavolin/document/compositing/drawn_items.h"

#include <vector>

// Lays what is drawn on a picture over each other in a part of it, as files have it, and lights the result. The band
// holds the ground, and shows the picture level, whole or one pixel of some. False: there was no memory for some
// tiles, or they could not be read.
bool mix_layers(picture& shown, const std::vector<DrawnItem>& items, const ViewBand& band, const Rect& part);
