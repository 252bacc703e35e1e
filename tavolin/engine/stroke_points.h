#pragma once

#include "bristlon/host/stroke.h"

#include <vector>

// What a hand would give on a straight way from one point to the next: brushes that step from point to point need one
// every few pixels. Without the first point, up to the second, with times between theirs.
std::vector<BrushSavePnt> points_of_straight_way(const BrushSavePnt& from, const BrushSavePnt& to);

// The points of one stroke, to be painted again elsewhere.
class StrokePointList
{
public:
    static constexpr size_t most_points = 1200;

    const std::vector<BrushSavePnt>& Points() const { return m_points; }
    bool IsEmpty() const { return m_points.empty(); }

    void Clear();
    void Append(const BrushSavePnt& point); // what is too much is dropped

    // Makes all points relative to the centre of the box around them.
    void Center();
    Fixed CentreH() const { return m_centre_h; } // where that was
    Fixed CentreV() const { return m_centre_v; }

    // Makes a centred list begin at (0, 0), and puts it back.
    void BeginAtOrigin();
    void BeginAtCenter();

    // The box in whole pixels, one pixel wider on every side.
    Rect Bounds() const;

private:
    void Move(Fixed h, Fixed v);

    struct Box {
        Fixed left, top, right, bottom;
    };

    std::vector<BrushSavePnt> m_points;
    Box m_box = {};
    Fixed m_start_h = 0; // of the first point, relative to the centre
    Fixed m_start_v = 0;
    Fixed m_centre_h = 0;
    Fixed m_centre_v = 0;
};
