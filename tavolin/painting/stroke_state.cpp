#include "tavolin/painting/stroke_state.h"

#include "tavolin/document/canvas.h"

void DirtyRect::Add(const Rect& part)
{
    if (part.top >= part.bottom || part.left >= part.right)
        return;
    if (empty)
        rect = part;
    else
        MacUnionRect(&rect, &part, &rect);
    empty = false;
}

StrokeState& stroke_state()
{
    static StrokeState state;
    return state;
}

void reset_stroke_capture(const picture* released)
{
    StrokeState& stroke = stroke_state();
    if (released && released != stroke.paint_picture && released != stroke.stroke_document)
        return;
    stroke.active = false;
    stroke.paint_picture = nullptr;
    stroke.stroke_document = nullptr;
    stroke.edit_channel = nullptr;
}
