#pragma once

#include "platform/toolbox/quickdraw.h"
#include "platform/windows/handles.h"

#include <string>

// Toolbox windows. Each one is the second face of a native window: one stacking order, one focus,
// one place on the screen. A window is a drawing port too.

struct WindowRecord : GrafPort {
    int16_t windowKind; // 2 dialog, 8 and above the program's, below 0 the system's
    bool visible;
    bool hilited;
    bool goAwayFlag;
    WindowRecord* next;  // the window behind this one
    RgnHandle strucRgn;  // with its frame, screen coordinates
    RgnHandle contRgn;   // the inside, screen coordinates
    RgnHandle updateRgn; // what waits to be drawn, screen coordinates
    Rect userRect;       // size and place before zooming, screen coordinates
    Ref refCon;
    HWND native;
};
using WindowPtr = WindowRecord*;

enum WindowDefinition : int16_t {
    kHiddenRootWindow = 1,
    kBorderlessWindow = 3, // tips, pop-ups
    kDialogWindow = 5,     // a caption that moves it, one size, above the program's main window
    kDocumentWindow = 8,   // lives inside the client window
    kHiddenDocumentWindow = 12,
    kPaletteWindow = 48,
    kDockedPaletteWindow = 49, // without a frame
    kNewPaletteWindow = 1993
};

enum WindowPart : int16_t {
    inDesk = 0,
    inMenuBar = 1,
    inSysWindow = 2,
    inContent = 3,
    inDrag = 4,
    inGrow = 5,
    inGoAway = 6,
    inZoomIn = 7,
    inZoomOut = 8
};

void InitWindows();

// `storage` may be null. `behind` null or -1: in front of all others.
WindowPtr NewCWindow(void* storage, const Rect* bounds, ConstPascal title, bool visible, int16_t definition,
                     WindowPtr behind, bool close_box, Ref ref_con);
void DisposeWindow(WindowPtr window);

int16_t MacFindWindow(Point screen_point, WindowPtr* window);
inline int16_t FindWindow(Point screen_point, WindowPtr* window)
{
    return MacFindWindow(screen_point, window);
}

// Values below 256 are never pointers. The id stands for the value that is held now, also after
// another one has replaced it.
void SetWRefCon(WindowPtr window, Ref value);
Ref GetWRefCon(WindowPtr window);
uint32_t GetRefConId(WindowPtr window);
Ref ResolveRefCon(uint32_t id); // 0 for an unknown one

// Between these, drawing reaches only the part that waits for it.
void BeginUpdate(WindowPtr window);
void EndUpdate(WindowPtr window);

void ShowHide(WindowPtr window, bool show); // changes neither order nor activation
void MacShowWindow(WindowPtr window);
void HideWindow(WindowPtr window);
void HiliteWindow(WindowPtr window, bool hilite);
void BringToFront(WindowPtr window);
void SelectWindow(WindowPtr window); // in front and active
WindowPtr FrontWindow();             // the first visible one; tips and pop-ups don't count

// The corner of the content, in screen coordinates.
void MacMoveWindow(WindowPtr window, int16_t h, int16_t v, bool to_front);
void SizeWindow(WindowPtr window, int16_t width, int16_t height, bool update);
void SetWTitle(WindowPtr window, ConstPascal title);
void GetWTitle(WindowPtr window, PascalBuffer title);

// These follow the mouse until its button is released.
void DragWindow(WindowPtr window, Point start, const Rect* bounds);
bool TrackGoAway(WindowPtr window, Point start);
bool TrackBox(WindowPtr window, Point start, int16_t part);
