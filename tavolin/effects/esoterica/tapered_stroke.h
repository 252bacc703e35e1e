#pragma once

#include "bristlon/host/variant_enumerations.h"
#include "tavolin/effects/esoterica/coverage_map.h"
#include "tavolin/shapes/plane_vector.h"

#include <optional>

// Lines whose width changes evenly from one point to the next, with round joints and ends. Where they cross, the
// greater coverage counts, so that no figure covers twice.
//
//     TaperedStroke stroke(coverage, TaperedStroke::Edge::Hard);
//     stroke.LineTo({10, 10}, {50, 20}, 8, 6);
//     stroke.LineTo({50, 20}, {70, 60}, 6, 2);
//     stroke.End();

class TaperedStroke
{
public:
    enum class Edge {
        Soft, // fades from the middle on, as the tip of a brush does
        Hard, // a rim one pixel wide
    };

    // The classic tips bend the fading; all others fade evenly.
    TaperedStroke(CoverageMap& map, Edge edge, DabProfile tip = DabProfile::Linear)
        : m_map(map), m_edge(edge), m_tip(tip)
    {
    }

    // From where the last line ended, or a new beginning. A line without length does nothing.
    void LineTo(plane_vector from, plane_vector to, double from_radius, double to_radius);
    void End();

    // All pixels that a line may touch.
    static Rect Bounds(plane_vector from, plane_vector to, double from_radius, double to_radius, Edge edge);

private:
    struct Line {
        plane_vector from, to;
        double from_radius, to_radius;
        plane_vector direction; // of length 1
        double length;
        plane_vector start_cut; // square to where it begins
    };

    void DrawBody(const Line& line, plane_vector end_cut);
    void DrawCap(plane_vector middle, double radius, plane_vector direction);
    void DrawJoint(plane_vector middle, double radius, plane_vector next, plane_vector previous);

    // `distance_at(x, y)` tells the distance as a part of the radius, from 1 on outside, and the radius there.
    template <class Distance>
    void Draw(const Rect& bounds, double rounding, const Distance& distance_at);
    uint8_t Coverage(double fraction, double radius, double rounding) const;

    CoverageMap& m_map;
    const Edge m_edge;
    const DabProfile m_tip;
    std::optional<Line> m_pending; // the next line decides how it ends
};
