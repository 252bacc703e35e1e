#pragma once

#include "tavolin/document/pixels/transform_quad.h"

struct canvas;
struct layer;
struct layer_transform;

// Masks of layers that show another picture go along with it.

// From where a layer was in the document to where it is.
transform_quad way_between(const canvas& document, const layer_transform& before, const layer_transform& now);

// Brings a mask along that belongs to where the layer was; the newest undo step keeps it. However often this is done,
// it loses no more than by a single transform. False: no memory.
bool pull_mask(const canvas& document, layer& object, const layer_transform& before);
