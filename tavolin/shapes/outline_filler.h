#pragma once

#include "tavolin/shapes/curve_flattening.h"
#include "tavolin/shapes/scan_converter.h"
#include "tavolin/shapes/shape_drawing.h"

// Fills outlines of the document in the pixels of a buffer, at whatever scale. What lies outside of the filled area
// costs little and may be as far away as it likes.
class OutlineFiller
{
public:
    // `area` is in pixels of the buffer, coverage comes in its rows and columns. Curves become lines that stray from
    // them by less than a quarter of a pixel.
    OutlineFiller(FillRule rule, const drawing_transform& transform, const Rect& area);

    void Add(const curve_segment& segment);
    void AddLine(TNxPoint from, TNxPoint to);
    void Fill(const CScanConverter::SpanProc& use) { m_converter.RenderSpans(use); }

private:
    struct Place {
        double x, y;

        Place operator+(Place other) const { return {x + other.x, y + other.y}; }
        Place operator*(double by) const { return {x * by, y * by}; }
    };
    struct Curve {
        Place start, c1, c2, end;
    };

    Place ToArea(TNxPoint point) const;
    bool IsBeside(const Curve& curve) const;
    void AddCurve(const Curve& curve, int depth);
    void AddEdge(Place from, Place to);
    void AddUpright(Place from, Place to);

    const drawing_transform m_transform;
    const double m_left, m_top, m_width, m_height;
    CScanConverter m_converter;
};
