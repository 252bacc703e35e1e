#pragma once

#include "tavolin/upcalls/document_mouse_event.h"

#include <memory>

namespace Tools
{

// Drags that change the view of a document, from the press to the release. A short click has a meaning of its own.
class ViewDrag
{
public:
    virtual ~ViewDrag() = default;
    virtual void Move(const DocMouseEvent& event) = 0;
    virtual void End(const DocMouseEvent& event) = 0;
    virtual void Cancel() {}     // the view stays where it is
    virtual void Draw() const {} // its marks, inverted
    const DbryEditArea* Area() const { return m_start.editArea; }

protected:
    explicit ViewDrag(const DocMouseEvent& start) : m_start(start) {}
    bool IsClick(const DocMouseEvent& now) const; // hardly moved, and let go at once

    const DocMouseEvent m_start;
};

std::unique_ptr<ViewDrag> begin_pan(const DocMouseEvent& event);    // a click centres the picture
std::unique_ptr<ViewDrag> begin_rotate(const DocMouseEvent& event); // a click turns it upright

// A click zooms by a step, a rectangle is enlarged to fill the window, and a press that stays goes on zooming.
std::unique_ptr<ViewDrag> begin_magnify(const DocMouseEvent& event, bool zoom_in);

// Not of the view, but of a pattern itself: the picture goes round under the pointer.
std::unique_ptr<ViewDrag> begin_pattern_shift(const DocMouseEvent& event);

} // namespace Tools
