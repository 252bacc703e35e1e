#pragma once

#include "nxcore/geometry/rect.h"
#include "platform/toolbox/types.h"

struct canvas;
struct shape;

namespace Tools
{

// Lets strokes run along the outlines of shapes. Points are in 16.16 pixels of the document; those that no outline is
// near to are refused.
class PathSnap
{
public:
    void Begin(const canvas& document);
    bool Next(canvas& document, TNxPoint& point); // moves it; false: the outline is not near
    void Leave();                                 // the next point may take up another outline

private:
    bool Find(canvas& document, TNxPoint point);
    bool MoveOntoOutline(TNxPoint& point);

    const shape* m_shape = nullptr;
    const shape* m_recent = nullptr; // only compared
    uint32_t m_recent_time = 0;
    int m_segment = -1; // where the last point was; -1: anywhere
};

} // namespace Tools
