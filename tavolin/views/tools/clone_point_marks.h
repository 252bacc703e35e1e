#pragma once

#include "tavolin/upcalls/document_mouse_event.h"

namespace Tools
{

// The points by which cloned colour finds its place, as the painter sees and drags them: numbered, green in the source
// and red where they are painted.
class ClonePointMarks
{
public:
    enum class Kind { None, Source, Destination };

    static ClonePointMarks& Instance();

    void Show(Kind kind); // those of one kind, in all documents that have them
    void Draw(const DbryEditArea& area) const;

    // The one within ten pixels of the pointer, or -1.
    static int PointAt(const DocMouseEvent& event, Kind kind);

    bool BeginDrag(const DocMouseEvent& event, Kind kind); // false: none is there
    bool IsDragged() const { return m_dragged >= 0; }
    void Drag(const DocMouseEvent& event);
    void EndDrag();    // and records it
    void CancelDrag(); // the point goes back

private:
    void MoveBy(double dh, double dv) const;

    Kind m_shown = Kind::None;
    int m_dragged = -1;
    double m_start[2] = {};
};

} // namespace Tools
