#pragma once

#include "tavolin/upcalls/document_mouse_event.h"

// Sizes the brush by dragging: it will reach from where the pen came down to where it goes, which a circle shows.
class BrushResize
{
public:
    void Begin(const DocMouseEvent& event);
    void Move(const DocMouseEvent& event);
    void End(); // the brush takes the size over
    void Cancel();
    bool IsActive() const { return m_area != nullptr; }

private:
    void InvertCircle() const;

    DbryEditArea* m_area = nullptr;
    Point m_centre = {};
    float m_radius = 0; // pixels of the picture, as the brush's own; 0: the pen has not moved
};
