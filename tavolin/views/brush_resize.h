#pragma once

#include "tavolin/upcalls/document_mouse_event.h"

// Sizes the brush by dragging: away from the start enlarges it, and a circle shows the size that it will have.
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
    float m_radius = 0; // pixels of the picture, as the brush's own
    float m_start_radius = 0;
};
