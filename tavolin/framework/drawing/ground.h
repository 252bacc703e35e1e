#pragma once

#include "platform/drawing/graphics.h"
#include "tavolin/framework/drawing/drawing_traits.h"

namespace Framework
{

class Object;

// What lies below an element that fills its window itself: its own background colour, else the gradient of the window
// around it, which runs on below it. A clear colour lets the next colour outside be seen.
void draw_element_ground(Graphics& graphics, Object& element, HWND window, Utility::IDrawingTraits& traits);

// Always opaque.
uint32_t ground_colour(Object& element);

} // namespace Framework
