#pragma once

#include "tavolin/upcalls/document_mouse_event.h"

#include <memory>

// The brush creator around its scratch document: what the pad's window asks it.
class BLEventHandler
{
public:
    virtual ~BLEventHandler() = default;

    virtual void Show(bool show, bool activate) = 0;
    virtual void Activate(bool on) = 0; // the painter works in the brush creator
    virtual void WindowResized(int dx, int dy) = 0;
    virtual bool MouseDown(const DocMouseEvent& event) = 0; // true: it took the event
    virtual void MouseUp(const DocMouseEvent& event) = 0;
    virtual void AdjustCursor(const DocMouseEvent& event) = 0;
    virtual void ShowTip(Point window_point) = 0;
    virtual void ClearPad() = 0;
};

// Null when it cannot be made.
std::unique_ptr<BLEventHandler> new_brush_creator(DbryEditArea& pad, bool with_stroke_designer);

canvas* open_brush_creator_pad(); // null: none is open
