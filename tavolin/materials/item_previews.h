#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>
#include <vector>

class AttrLibrary;
struct canvas;
struct cruiser;
struct picture;

// The small pictures by which lists show what a library keeps: squares of `item_preview_side` pixels, stored with high
// bytes first.

// Groups, and whatever a portfolio keeps, as they show in the document: with masks and opacity. Empty: there is none.
std::vector<uint8_t> make_item_preview(const AttrLibrary& library, const cruiser& saved, canvas* document);

// The part of a picture that is worth keeping, in its databases.
Rect content_of(const picture& saved);
