#pragma once

#include "tavolin/shapes/shape_attributes.h"

// How scripts tell what shapes look like.
void record_shape_look(const ShapeLook& look, const ShapeAttributeSet& which);
void record_default_look(const ShapeLook& look);
