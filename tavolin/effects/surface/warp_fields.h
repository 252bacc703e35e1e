#pragma once

#include "nxcore/geometry/plane_point.h"
#include "tavolin/effects/effect_surface.h"

#include <cstdint>
#include <vector>

// Round fields that move what lies in them, one after the other.

enum class WarpShape : int16_t { Linear = 0, Smooth = 1, Spherical = 2 }; // how a field fades towards its edge

// In units of the longer side of the picture, y upwards.
struct WarpField {
    WarpShape shape = WarpShape::Linear;
    PlanePoint centre;
    PlanePoint shift; // from the centre to where its colour comes from
    double radius = 0;
};

// The places of a picture as fields count them.
struct WarpPlane {
    WarpPlane(int width, int height);

    bool Holds(PlanePoint place) const
    {
        return place.x >= left && place.x < left + width && place.y >= bottom && place.y < bottom + height;
    }
    PlanePoint FromShare(PlanePoint share) const // 0 to 1, rightwards and downwards
    {
        return {left + share.x * width, bottom + (1 - share.y) * height};
    }
    PlanePoint ToShare(PlanePoint place) const { return {(place.x - left) / width, 1 - (place.y - bottom) / height}; }

    double left = 0, width = 1, bottom = 0, height = 1;
};

// False: no field moves the place.
bool warp_point(const std::vector<WarpField>& fields, PlanePoint& place);

// What comes from beyond the area becomes white, and clear on a layer.
EffectWork warp_with(const std::vector<WarpField>& fields);
