#pragma once

class Graphics;
struct quad_handles;

namespace Tools
{

// The frame of a transform with its handles, in pixels of the window.
void draw_transform_marks(Graphics& graphics, const quad_handles& handles);

} // namespace Tools
