#pragma once

#include "nxcore/geometry/rect.h"
#include "platform/toolbox/events.h"
#include "platform/windows/handles.h"

#include <cstdint>

class DbryEditArea;
struct WindowRecord;
struct canvas;

// Ctrl, Shift, Alt and the right button, as tools compare them.
inline constexpr uint32_t tool_modifiers = cmdKey | shiftKey | optionKey | controlKey;

// A pointer or key event as tools see it. It belongs to the document under the pointer.
struct DocMouseEvent {
    canvas* picture = nullptr;
    DbryEditArea* editArea = nullptr;
    WindowRecord* window = nullptr;
    TNxPoint picturePoint;  // pixels of the picture
    TNxPoint windowPoint;   // from the corner of the document window
    TNxPoint globalPoint;   // screen
    uint32_t modifiers = 0; // EventModifier bits
    uint32_t when = 0;      // ticks

    static DocMouseEvent FromCursor(); // where the last message was sent from, with the keys that are down
    static DocMouseEvent FromWindowMessage(HWND window, WPARAM wparam, LPARAM lparam);
    static DocMouseEvent FromEventRecord(const EventRecord& event); // a global point

    // Without a window the current document's.
    void SetWindow(WindowRecord* of_document);
    void SetWindowPoint(TNxPoint point);
    void SetGlobalPoint(TNxPoint point);

    bool IsValid() const { return picture && editArea && window; }
    uint32_t ToolModifiers() const { return modifiers & tool_modifiers; }
    bool PicksLayer() const; // Command, alone or with Option or Shift: the click is for a layer, not for the tool
    Point WindowPoint() const { return {int16_t(windowPoint.y), int16_t(windowPoint.x)}; }
    Point PicturePoint() const { return {int16_t(picturePoint.y), int16_t(picturePoint.x)}; }
    EventRecord ToEventRecord(bool use_window_point) const;
};

uint32_t keys_of_mouse_message(WPARAM wparam); // as EventRecord has them
