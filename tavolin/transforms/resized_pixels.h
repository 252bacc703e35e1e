#pragma once

#include "nxcore/geometry/rect.h"
#include "platform/toolbox/types.h"

struct ResizedArea;
struct canvas;
struct layer;
struct layer_mask_channel;

// How much of a document is scaled already; the painter sees it.
struct ResizedRows {
    float done = 0, all = 0;

    void Add(int rows);
};

// Scales all that a document keeps pixels in, each part as the document itself. The newest undo step keeps what was.
// False: there is no memory.
class Resizing
{
public:
    Resizing(canvas& document, double factor);

    double Factor() const { return m_factor; }
    Rect Scaled(const Rect& area) const;
    TNxPoint Scaled(TNxPoint place) const;

    bool Canvas(canvas& document) const;       // with its channels
    bool Layer(layer& object) const;           // with its channels, paths, notes and mask
    bool Mask(layer_mask_channel& mask) const; // alone

private:
    ResizedArea AreaFrom(Point origin, Point size) const;
    Rect AreaAround(const Rect& rect) const;

    const double m_factor;
    const Point m_before, m_after; // of the document
    mutable ResizedRows m_rows;
};
