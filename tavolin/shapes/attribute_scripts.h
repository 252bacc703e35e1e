#pragma once

#include "tavolin/shapes/shape_attributes.h"

// How scripts tell what shapes look like.
void record_shape_attr(const ShapeLook& look, const ShapeAttributeSet& which);
void record_def_shape_attr(const ShapeLook& look);
