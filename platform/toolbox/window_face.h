#pragma once

#include "platform/screen/region.h"
#include "platform/toolbox/windows.h"

#include <memory>
#include <unordered_map>
#include <vector>

// The toolbox's face of native windows. A window's port draws straight into the pixels of the
// top-level window that holds it; they are looked up again whenever windows move, hide or change
// their order.

// What a window has besides its public record.
struct WindowDetails {
    std::shared_ptr<uint32_t[]> memory; // of the pixels that the port draws into
    POINT pixels_to_client{};
    NativeRegion waiting; // to be drawn, in client coordinates
    bool erase = false;   // it shows what lay there before
    bool updating = false;
    NativeRegion part; // between BeginUpdate and EndUpdate: what may be drawn
    bool owns_record = false;
    bool close_requested = false; // TrackGoAway answers at once
};

std::unordered_map<WindowPtr, WindowDetails>& toolbox_windows();
WindowDetails* details_of(WindowPtr window); // null when the window is gone
std::vector<WindowPtr> window_order();       // front to back; documents stand where their frame stands
void link_windows();                         // each to the one behind it
void refresh_window_faces();
void follow_layout(NativeWindow& changed);

void set_toolbox_window(HWND native, WindowPtr window);
WindowPtr toolbox_window(HWND native);        // null when it is none
WindowPtr toolbox_window_around(HWND native); // it or the closest parent that is one

// The first window with a part that waits to be drawn; null for none.
WindowPtr window_to_update();

// The native window has a part to paint: from now on this is the toolbox's to know.
void collect_invalid_part(WindowPtr window);

void forget_waiting_part(WindowPtr window, const RECT& part); // client coordinates

// The port tells what it has drawn.
void port_was_drawn(GrafPort* port, const Rect* changed);

void set_window_background(uint32_t colour); // 0x00RRGGBB
