#pragma once

#include "platform/screen/region.h"
#include "platform/screen/surface.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

// The desktop that the program sees: a stack of top-level windows, composed into one frame.

struct MonitorInfo {
    RECT bounds;
    RECT work_area;
    bool primary;
    std::wstring profile_path; // empty: none known
};

// One top-level window: pixels with a place in the stack. It appears with the next `present_screen`.
class ScreenWindow
{
public:
    ScreenWindow();
    ~ScreenWindow();
    ScreenWindow(const ScreenWindow&) = delete;
    ScreenWindow& operator=(const ScreenWindow&) = delete;

    // Keeps the pixels that both sizes share. New ones have the colour of palettes and dialogs until they are painted;
    // those of translucent windows are 0.
    void Place(const RECT& place);
    const RECT& Bounds() const { return m_place; }

    // Holds the pixels for as long as somebody draws into them, also when the window changes its size.
    std::shared_ptr<uint32_t[]> Memory() const { return m_memory; }
    Surface Pixels() const;
    void Changed(const RECT& part); // in the window's own coordinates
    void Changed(const NativeRegion& part);

    void Show(bool visible);
    bool Visible() const { return m_visible; }

    void SetShape(std::optional<NativeRegion> shape); // own coordinates; none: the whole rectangle
    void SetOpacity(uint8_t opacity);
    void SetTranslucent(bool translucent); // the top byte of a pixel counts as alpha; all are 0 then
    void SetClickThrough(bool through);
    void SetShadow(int size); // pixels around the rectangle; 0: none
    bool Hit(POINT screen_point) const;

    void MoveBelow(const ScreenWindow* other); // null: to the top
    void MoveToBottom();

private:
    friend class Compositor;

    void ChangedOnScreen();
    RECT WithShadow() const;

    RECT m_place{};
    std::shared_ptr<uint32_t[]> m_memory;
    std::optional<NativeRegion> m_shape;
    uint8_t m_opacity = 255;
    bool m_visible = false;
    bool m_translucent = false;
    bool m_click_through = false;
    int m_shadow = 0;
};

// Shows the desktop in a window of the X display, unless a test has a screen of its own. False when there is no
// display; the program then runs unseen.
bool open_display();

// Called when the connection to the display breaks, just before the program ends: the place to save documents.
void when_display_is_lost(void (*save)());

// Composes what has changed and hands it to the display. Cheap when nothing has.
void present_screen();

// What was copied stays on the clipboard after the program's end, where the desktop has somebody who keeps it.
void leave_clipboard();

// A picture in the middle of the screen before the desktop is shown. Another of the same size may take its place.
void show_splash(const Surface& picture);
void hide_splash();

// How far long work has come, from 0 to 1, for the desktop's panel; 0: there is none.
void show_progress_on_panel(double fraction);

SIZE screen_size();

// The display around the program's window, and a wish for the size of that window.
SIZE display_size();
void ask_for_screen_size(SIZE size);
void keep_frame_off_screen(); // the window manager draws none

std::vector<MonitorInfo> screen_monitors();
double screen_pixels_per_inch();

// The composed frame, for reading pixels back.
Surface screen_frame();
