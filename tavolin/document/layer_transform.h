#pragma once

#include "nxcore/geometry/plane_point.h"
#include "nxcore/geometry/rect.h"
#include "tavolin/document/layer.h"

// The arithmetic of `layer_transform`: points, 16.16, on their way between a source picture and the document.

TNxPoint transform_map_point(const layer_transform& transform, TNxPoint point);   // to the document
TNxPoint transform_unmap_point(const layer_transform& transform, TNxPoint point); // back

// The same in pixels. Sources of small layers reach farther than fixed numbers where the document ends.
PlanePoint place_in_document(const layer_transform& transform, PlanePoint in_source);
PlanePoint place_in_source(const layer_transform& transform, PlanePoint in_document);

bool transform_is_singular(const layer_transform& transform);
void transform_invert(
    layer_transform& transform); // after the forwards matrix changed; a singular one keeps the old way

// The matrix as a painter thinks of it. Angles are 16.16 radians against the clock.
struct transform_parameters {
    Fixed h_scale = 0x10000, v_scale = 0x10000;
    Fixed angle = 0, slant = 0;
};
void transform_from_parameters(const transform_parameters& parameters, layer_transform& transform);
transform_parameters transform_to_parameters(const layer_transform& transform);

// Upright, at one place of the document.
layer_transform transform_at(TNxPoint source, TNxPoint place, Fixed h_scale = 0x10000, Fixed v_scale = 0x10000);
