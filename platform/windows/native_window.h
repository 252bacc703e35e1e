#pragma once

#include "platform/screen/screen.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/window.h"

#include <map>
#include <memory>
#include <string>
#include <unordered_set>
#include <vector>

// The inside of the window system: what a window is made of and what all windows share.

class MenuBar;
class DropTarget;

struct ClassRecord {
    WindowClass description;
    int users = 0;
};

struct WindowScrollBar {
    ScrollInfo info;
    bool shown = false;
};

class NativeWindow
{
public:
    std::shared_ptr<ClassRecord> type;
    WNDPROC procedure = nullptr;
    uint32_t style = 0, extended_style = 0;
    std::wstring title;
    intptr_t id = 0;

    NativeWindow* parent = nullptr;      // the desktop for top-level windows
    NativeWindow* owner = nullptr;       // of a top-level window: always below it
    std::vector<NativeWindow*> children; // from top to bottom

    RECT place{};                 // in the parent's client area
    RECT client{};                // from the window's own corner
    std::optional<RECT> restored; // place before it was maximised
    bool minimized = false;
    uint32_t shown_at = 0; // as GetTickCount: what the hand did before was not meant for it
    bool frame_active = false;

    std::unique_ptr<ScreenWindow> screen; // of top-level windows
    std::unique_ptr<NativeRegion> shape;
    NativeRegion invalid; // client coordinates
    bool erase = false;
    bool frame_invalid = false;

    std::map<int, intptr_t> longs;
    std::map<std::string, void*> properties;
    WindowScrollBar scroll_bars[2]; // SB_HORZ, SB_VERT
    HMENU menu = nullptr;
    MenuBar* menu_bar = nullptr;
    DropTarget* drop_target = nullptr;
    bool accepts_files = false;
    NativeWindow* last_focus = nullptr; // of a top-level window, while another one is active

    bool Visible() const { return style & WS_VISIBLE; }
    bool Enabled() const { return !(style & WS_DISABLED); }
    bool TopLevel() const { return screen != nullptr; }
    int32_t Width() const { return place.right - place.left; }
    int32_t Height() const { return place.bottom - place.top; }
};

struct WindowSystem {
    NativeWindow desktop;
    std::unordered_set<const NativeWindow*> live;
    NativeWindow* main_frame = nullptr;
    NativeWindow* active = nullptr;
    NativeWindow* focus = nullptr;
    NativeWindow* capture = nullptr;
    NativeWindow* leave_watcher = nullptr; // wants one WM_MOUSELEAVE
    bool application_active = true;

    void (*layout_changed)(NativeWindow&) =
        nullptr; // told when a window has moved, changed its size or order, or was hidden
};

WindowSystem& window_system();
void tell_layout_changed(NativeWindow& window);

// Null for handles of windows that are gone.
NativeWindow* live_window(HWND window);

// Geometry: the corners of a window and of its client area on the screen.
POINT window_corner(const NativeWindow& window);
POINT client_corner(const NativeWindow& window);
RECT screen_place(const NativeWindow& window);
NativeWindow& top_level_of(NativeWindow& window);
void calculate_client(NativeWindow& window); // asks the window with WM_NCCALCSIZE

// The window below a point and the part of it, asked with WM_NCHITTEST. Null: none, or one that is disabled.
struct WindowHit {
    NativeWindow* window = nullptr;
    int part = HTNOWHERE;
};
WindowHit hit_window(POINT screen_point);

// Invalidation. `region` is in client coordinates.
void invalidate_tree(NativeWindow& window, const NativeRegion& region, bool erase, bool opaque_children = true);
void invalidate_whole(NativeWindow& window);                 // frame and children too
void uncover(NativeWindow& window, const RECT& screen_part); // what lies below a place that became free
void paint_frame_if_due(NativeWindow& window);
NativeWindow* next_window_to_paint(HWND within);

// The default answer to WM_WINDOWPOSCHANGED: WM_MOVE and WM_SIZE.
void send_move_and_size(NativeWindow& window, const WINDOWPOS& position);

// Order and activation
void restack(NativeWindow& window, HWND after);
void activate_window(NativeWindow* window, int how); // WA_ACTIVE or WA_CLICKACTIVE; null: none
void focus_active_window(NativeWindow& window);      // the keyboard goes where it was in the window
void activate_next_window(const NativeWindow& leaving);
void set_application_active(bool active);
void forget_held_keys();
void forget_window(NativeWindow& window); // as capture, focus, in the queue and in timers

// The client window of documents
void register_mdi_client();
bool is_mdi_client(const NativeWindow& window);
NativeWindow* document_of(NativeWindow& window); // the MDI child that holds it, or null
NativeWindow* active_document(const NativeWindow& client);
const std::wstring& title_without_document(const NativeWindow& frame); // of a main window
void activate_document(NativeWindow& document);
void document_is_going(NativeWindow& document);

// Frames
bool has_caption(const NativeWindow& window);
RECT frame_insets(const NativeWindow& window); // widths of the four sides
LRESULT frame_message(NativeWindow& window, UINT message, WPARAM w, LPARAM l);
void drag_frame(NativeWindow& window, int part);

// The next message of a loop that follows the left button for a window with the capture. False when the button was
// released, also long ago, or the capture is lost.
bool next_drag_message(const NativeWindow& window, MSG* message);
bool track_frame_button(NativeWindow& window, int part);
RECT window_scroll_bar(const NativeWindow& window, int bar); // from the window's corner
void track_window_scroll_bar(NativeWindow& window, int part);
