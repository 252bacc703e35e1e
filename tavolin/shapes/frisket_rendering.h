#pragma once

#include "platform/toolbox/types.h"

struct ListLink;
struct frisket;
struct picture;

// Selection paths as a mask: the top byte of a picture's pixels, 0 selected, 255 protected.

// Adds a path to the mask, or cuts it out when it is inverted, with its feather. Answers which pixels changed.
Rect render_frisket(picture& holder, const frisket& path);

// The paths of the selection, in their order.
Rect render_friskets_to_mask(picture& holder, const ListLink& friskets);

Rect frisket_pixels(const frisket& path); // that its bounds touch
