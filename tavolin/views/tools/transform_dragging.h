#pragma once

#include "tavolin/document/pixels/transform_quad.h"

#include <array>
#include <cstdint>
#include <optional>

namespace Tools
{

// What dragging does to a quad.
enum class TransformMode : int16_t { Perspective = 0, Distort = 1, Skew = 2, Rotate = 3, Scale = 4, Move = 5 };

struct TransformDrag {
    enum class Grip { None, Corner, Side, Inside, Centre };

    Grip grip = Grip::None;
    int index = 0;         // of the corner, or of the side
    quad_point start, now; // the place of what was grabbed, before and now
    bool constrained = false;
    bool mirrored = false; // what lies opposite moves as well
};

// The quad as it was at the start of the drag, and as it is now; none: the mode has no use for such a drag.
std::optional<transform_quad> dragged_quad(const transform_quad& before, TransformMode mode, const TransformDrag& drag);

transform_quad rotated_quad(const transform_quad& before, double angle); // clockwise, about its centre
transform_quad scaled_quad(const transform_quad& before, double x, double y);

} // namespace Tools
