#pragma once

#include "platform/screen/cursor.h"
#include "platform/screen/fingers.h"
#include "platform/screen/pen.h"
#include "platform/screen/screen.h"
#include "platform/windows/command_key.h"

#include <cstdint>
#include <deque>
#include <span>
#include <string>
#include <vector>

// What a screen needs from the system below it. Inside the platform only.

struct ScreenInput {
    enum class Kind {
        MouseMove,
        ButtonDown,
        ButtonUp,
        Wheel,
        KeyDown,
        KeyUp,
        Drop,
        Close,
        Resize,
        Activate,
        Order,
        Gesture,
        Touch
    };

    Kind kind = Kind::MouseMove;
    uint32_t time = 0;
    POINT place{};                     // of the pointer
    int key = 0;                       // VK_ code of the button or key; gesture: its kind; touch: the finger
    int amount = 0;                    // wheel: 120 a step; activate: 0 or 1; gesture: as in Gesture; touch: its phase
    bool begins = false;               // the gesture
    std::wstring text{};               // what the key types; order: its name
    std::vector<std::wstring> paths{}; // dropped files
    CommandKey command_key{};
};

struct ClipboardContents {
    std::wstring text;
    std::vector<uint8_t> png;
    bool png_follows = false; // it is made when somebody wants it
};

class ScreenBackEnd
{
public:
    virtual ~ScreenBackEnd() = default;

    virtual void FetchInput() = 0;          // hands it to `post_screen_input` and `post_pen_sample`
    virtual void Glance() { FetchInput(); } // the same, for questions about the state of pointer and keys

    // Sleeps until input comes, `WakeUp` is called or the time is over; below 0: without end.
    virtual void Wait(int milliseconds) = 0;
    virtual void WakeUp() = 0; // from any thread

    virtual void Pause(int milliseconds); // lets time pass, whatever waits

    virtual SIZE Size() = 0;
    virtual SIZE DisplaySize() { return Size(); } // of what the window stands on
    virtual Surface Frame() = 0;                  // ready to be composed into
    virtual void Present(std::span<const RECT> parts) = 0;
    virtual std::vector<MonitorInfo> Monitors() = 0;
    virtual double PixelsPerInch() { return 96; }
    virtual bool ShiftIsHeld() { return false; } // whoever has the keyboard

    virtual void ExpectText(bool) {} // else keys are commands: input methods leave them alone

    virtual void SetCursor(const NativeCursor* cursor) = 0; // null: hidden
    virtual void SetTitle(const std::wstring&) {}
    virtual void SetIcon(const Surface&) {} // premultiplied
    virtual void SetProgress(int /*percent*/) {}
    virtual void ShowSplash(const Surface* /*picture*/) {} // null: it goes
    virtual void SetSize(int32_t /*width*/, int32_t /*height*/) {}
    virtual RECT PlaceOnMonitors() { return {}; } // of the window that holds everything; empty: it has none
    virtual bool SetPlaceOnMonitors(const RECT&) { return false; } // false: no monitor would show it
    virtual void SetMinimumSize(int32_t /*width*/, int32_t /*height*/) {}
    virtual void SetMaximized(bool) {}
    virtual void SetFramed(bool) {}
    virtual void SetMinimized(bool) {}
    virtual bool IsMaximized() { return false; }
    virtual void ShowDesktop(bool) {} // maps the window that holds everything
    virtual void BringToFront() {}
    virtual void Beep() {}

    virtual ClipboardContents ReadClipboard(bool want_text, bool want_picture) = 0;
    virtual void OfferClipboard(ClipboardContents contents) = 0;
    virtual void HandClipboardOver() {}
    virtual uint32_t ClipboardChanges() = 0;
    virtual bool ClipboardIsWanted() = 0; // another program waits for the picture that was to follow
};

// The one in use. Without a display or a test's screen it is a memory screen that nobody looks at.
ScreenBackEnd& screen_back_end();
void use_screen_back_end(ScreenBackEnd* back_end); // not owned; null ends it
bool screen_is_chosen();

// For whoever saves what is left when the program fails: the display may be what it waits for. An unseen screen takes
// its place, and nothing is freed.
void give_screen_up();

// What every function does that looks for input: fetches it, and shows what was drawn in the meantime.
void fetch_screen_input();
void glance_at_screen_input();

// Pointer and keys as of the newest input; bit 7: down, bit 0: pressed since it was last cleared.
POINT screen_pointer();
uint8_t* screen_keys(); // 256 of them

void post_screen_input(ScreenInput input);
void post_pen_sample(const PenSample& sample);
PenSample latest_fetched_pen_sample();        // leaves input that waits alone
void post_finger(const FingerChange& change); // becomes input of the mouse, or a gesture
std::deque<ScreenInput>& waiting_screen_input();

// Sleeps until input comes or the time is over; below 0: without end.
void wait_for_screen_input(int milliseconds);

// Shows what has changed, but not more often than a display can follow.
void present_screen_now_and_then();

// Tells the stack that the frame is another one, or that its pixels were lost.
void redraw_screen(const RECT& part);

// Stops the clock at a time; below 0 it runs again.
void hold_clock(int64_t milliseconds);
