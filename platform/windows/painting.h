#pragma once

#include "platform/screen/region.h"
#include "platform/screen/surface.h"
#include "platform/windows/handles.h"

#include <cstdint>
#include <memory>

// What a device context needs to draw into a window: the pixels of the top-level window that holds it.
struct WindowCanvas {
    Surface surface;
    std::shared_ptr<uint32_t[]> memory; // keeps the pixels alive when the window changes its size
    POINT origin{};                     // of the window's client area, in the surface
    NativeRegion clip;                  // what is visible of the window, in the surface
};

// The client area without its children when the window asks for that (WS_CLIPCHILDREN) and without the
// siblings above it. Null is the desktop, which can be read but not drawn.
WindowCanvas window_canvas(HWND window);

// The whole window with its frame; the origin is the window's corner.
WindowCanvas window_frame_canvas(HWND window);

// The part that waits to be painted; it counts as valid from then on. `erase` tells whether WM_ERASEBKGND is
// due: BeginPaint sends it with its new context.
WindowCanvas begin_window_paint(HWND window, bool* erase);

// Tells that pixels were drawn, in surface coordinates; they appear with the next turn of the message loop.
void window_drawn(HWND window, const RECT& part);
