#pragma once

#include "nxcore/geometry/plane_point.h"
#include "tavolin/document/curve_flattening.h"
#include "tavolin/shapes/scan_converter.h"
#include "tavolin/shapes/shape_drawing.h"

// Fills outlines of the document in the pixels of a buffer, at whatever scale. What lies outside of the filled area
// costs little and may be as far away as it likes.
class OutlineFiller
{
public:
    // `area` is in pixels of the buffer, coverage comes in its rows and columns. Curves become lines that stray from
    // them by less than a quarter of a pixel.
    OutlineFiller(FillRule rule, const DrawingTransform& transform, const Rect& area);

    void Add(const CurveSegment& segment);
    void AddLine(TNxPoint from, TNxPoint to);
    void Fill(const CScanConverter::SpanProc& use);

private:
    struct Curve {
        PlanePoint start, c1, c2, end;
    };
    // Edges that follow each other on one side of the area: only where the first begins and the last ends counts there.
    struct Detour {
        int side = 0; // -1: left, 1: right, 0: there is none
        PlanePoint start = {}, end = {};
    };

    PlanePoint ToArea(TNxPoint point) const;
    bool IsBeside(const Curve& curve) const;
    void AddCurve(const Curve& curve, int depth);
    int SideOf(PlanePoint place) const;
    void AddEdge(PlanePoint from, PlanePoint to);
    void EndDetour();
    void AddClipped(PlanePoint from, PlanePoint to);
    void AddUpright(PlanePoint from, PlanePoint to);

    const DrawingTransform m_transform;
    const double m_left, m_top, m_width, m_height;
    const double m_reach; // beyond the area, in pixels
    Detour m_detour;
    CScanConverter m_converter;
};
