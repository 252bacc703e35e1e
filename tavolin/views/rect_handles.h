#pragma once

#include "platform/toolbox/types.h"

struct canvas;

// The parts of a rectangle that lies on a picture and can be dragged by its edges and corners.
enum class RectPart {
    Outside = 0,
    TopLeft = 1,
    Top = 2,
    TopRight = 3,
    Right = 4,
    BottomRight = 5,
    Bottom = 6,
    BottomLeft = 7,
    Left = 8,
    Inside = 9,
};

// `reach` is how far from an edge a point still belongs to it, in pixels of the window.
RectPart rect_handle_hit(const canvas& document, Point window_point, const Rect& rect, int reach);
