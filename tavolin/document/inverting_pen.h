#pragma once

#include "nxcore/geometry/rect.h"
#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/quickdraw.h"

#include <span>

struct canvas;

// Draws marks over the picture in a document's window. They are inverted: drawn twice, they leave it as it was.
class InvertingPen
{
public:
    explicit InvertingPen(const canvas& document); // inside of what the window shows of it
    InvertingPen(const canvas& document, const Rect& inside, const Pattern* pattern = nullptr);
    ~InvertingPen();
    InvertingPen(const InvertingPen&) = delete;
    InvertingPen& operator=(const InvertingPen&) = delete;

    // In 16.16 pixels of the document. In enlarged views these lines are often far longer than the window.
    void Line(TNxPoint from, TNxPoint to) const;
    void Lines(std::span<const TNxPoint> places) const; // from each to the next
    void Frame(const Rect& area) const;                 // of pixels of the document, aslant where it is turned

    // In pixels of the window.
    void WindowLine(Point from, Point to) const;
    void WindowFrame(const Rect& frame) const;
    void WindowRect(const Rect& area) const; // all of it
    void WindowOval(const Rect& frame) const;

private:
    const canvas& m_document;
    const CurrentPort m_port;
    const ClipScope m_clip;
    PenState m_pen_before = {};
};
