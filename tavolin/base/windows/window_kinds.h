#pragma once

#include "platform/toolbox/events.h"
#include "platform/toolbox/regions.h"
#include "platform/toolbox/windows.h"

#include <cstdint>

// Every toolbox window that takes part in event dispatch has a record with its kind and the procedures of that
// kind. All records stand in one list, front to back: palettes, then documents.

struct WindowKindRec;

enum WindowKind : uint32_t {
    kPlainProgramWindow = 2,
    kPalette = 4,
    kDocumentWindowKind = 8,
    kDialogPalette = 0x10,
    kOwnedWindow = 0x100,
    kColourSetPalette = 0x20000,
    kMoviePalette = 0x100000,
    kRestsDuringDialogs = kMoviePalette, // and every other palette that changes documents
    kWorksDuringPlayback = 0x200000,     // takes clicks while a script plays
    kClassicPalette = 0x80000000,
};

enum class CursorRegion { None, Add, UseAlone };

struct WindowKindProcs {
    void (*update)(WindowKindRec& record, const EventRecord& event) = nullptr; // between BeginUpdate and EndUpdate
    void (*activate)(WindowKindRec& record, const EventRecord& event) = nullptr;
    void (*click)(WindowKindRec& record, const EventRecord& event) = nullptr;    // the place in local coordinates
    void (*mouse_up)(WindowKindRec& record, const EventRecord& event) = nullptr; // after a click
    void (*cursor)(WindowKindRec& record, const EventRecord& event) = nullptr;
    CursorRegion (*cursor_region)(WindowKindRec& record, Point mouse, bool mouse_over, RgnHandle region) = nullptr;
    bool (*key)(WindowKindRec& record, const EventRecord& event) = nullptr; // of the root window; true: taken
    void (*close)(WindowKindRec& record) = nullptr;
    void (*drag)(WindowKindRec& record, const EventRecord& event) = nullptr;
    void (*grow)(WindowKindRec& record, const EventRecord& event) = nullptr;
    void (*zoom)(WindowKindRec& record, bool zoom_out) = nullptr;

    // Palettes
    void (*set_visible)(WindowKindRec& record, bool visible) = nullptr;
    bool (*show)(WindowKindRec& record) = nullptr; // shows a hidden one, closes a visible one
    void (*item)(WindowKindRec& record, int16_t item, const EventRecord& event) = nullptr;
};

// Owned by whoever owns the window: installed, attached once the window exists, detached before it goes.
struct WindowKindRec {
    WindowKindRec* next = nullptr;
    WindowKindRec* prev = nullptr;
    uint32_t flags = 0;
    WindowPtr window = nullptr;
    uint32_t owner_id = 0; // of the reference constant that the window had before; see ResolveRefCon
    bool shown = false;
    WindowKindProcs procs;
    int16_t menu_item = 0; // of the Window menu; 0 none
    bool remembered_visible = false;

    WindowKindRec() = default;
    WindowKindRec(const WindowKindRec&) = delete;
    virtual ~WindowKindRec();

    bool HasFlag(uint32_t bits) const { return flags & bits; }
};

// Clears the flags and, for a known kind, fills in its procedures; single ones may be replaced afterwards.
void install_window_kind_procs(WindowKindRec& record, uint32_t kind);

void attach_window(WindowKindRec& record, WindowPtr window);
void detach_window(WindowKindRec& record);
void move_record_to_front(WindowKindRec& record); // documents stay behind the palettes

// Null for a window without one.
WindowKindRec* window_kind_rec(WindowPtr window);

// The list, front to back; null behind the last.
WindowKindRec* first_window_record();
WindowKindRec* next_window_record(WindowKindRec& record);

// The rearmost palette before the first window that belongs to the interface's framework.
WindowPtr rearmost_front_palette();

// How far windows may be dragged.
Rect window_drag_bounds();
