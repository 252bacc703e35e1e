#pragma once

#include "tavolin/document/image_pyramid.h"
#include "tavolin/upcalls/ended_pictures.h"

struct layer_transform;
struct picture;

// Takes over the caller's use of the source, which is the first level. Each level is half as large as the one before,
// until it fits into a small square; with little memory there are fewer. Null: not even the first.
image_pyramid* build_image_pyramid(picture* source);

// The smallest level that is still larger than what the transform makes of it; never the last of
// several.
const picture& pyramid_level_for(const image_pyramid& pyramid, const layer_transform& transform);
