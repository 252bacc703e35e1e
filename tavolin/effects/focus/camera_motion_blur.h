#pragma once

#include "tavolin/effects/effect_surface.h"
#include "tavolin/effects/focus/blur_path.h"

// The picture as a camera sees it that moves along a path. The bias says which part of the path, from 0 to 1, lies on
// each pixel.
struct CameraMotion {
    BlurPath path;
    double bias = 0;
};
EffectWork blur_along_path(const CameraMotion& motion);

void camera_motion_blur_command(); // asks for the path and the bias
