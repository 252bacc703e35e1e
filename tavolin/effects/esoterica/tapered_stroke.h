#pragma once

#include "bristlon/host/variant_enumerations.h"
#include "nxcore/geometry/plane_point.h"
#include "tavolin/effects/esoterica/coverage_map.h"

#include <optional>
#include <vector>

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
        : TaperedStroke(map, edge, tip, map.Area())
    {
    }

    // The same lines, as far as they lie in a part of the map: threads draw one each.
    TaperedStroke(CoverageMap& map, Edge edge, DabProfile tip, const Rect& part);

    // From where the last line ended, or a new beginning. A line without length does nothing.
    void LineTo(PlanePoint from, PlanePoint to, double from_radius, double to_radius);
    void End();

    bool HasFilledPart() const { return m_open_blocks == 0; } // no other line can change it

    // All pixels that a line may touch.
    static Rect Bounds(PlanePoint from, PlanePoint to, double from_radius, double to_radius, Edge edge);

private:
    struct Line {
        PlanePoint from, to;
        double from_radius, to_radius;
        PlanePoint direction; // of length 1
        double length;
        PlanePoint start_cut; // square to where it begins
    };

    void DrawBody(const Line& line, PlanePoint end_cut);
    void DrawCap(PlanePoint middle, double radius, PlanePoint direction);
    void DrawJoint(PlanePoint middle, double radius, PlanePoint next, PlanePoint previous);

    struct Area {
        Rect bounds;
        double radius; // the greatest one
    };

    // Figures cover most places many times: blocks that this cannot cover more than they are covered are passed over.
    // `distance_at(place)` tells the distance as a part of the radius, from 1 on outside, and the radius there;
    // `from_middle(place)` that from the middle of the line or circle, in pixels.
    template <class Distance, class DistanceFromMiddle>
    void Draw(const Area& drawn, double rounding, const Distance& distance_at, const DistanceFromMiddle& from_middle);
    template <class Distance>
    void DrawPart(const Rect& part, double rounding, const Distance& distance_at);
    uint8_t LeastIn(const Rect& block) const;
    uint8_t Coverage(double fraction, double radius, double rounding) const;

    CoverageMap& m_map;
    const Edge m_edge;
    const DabProfile m_tip;
    const Rect m_part;
    static constexpr int block_side = 8;
    const int m_block_columns;
    std::vector<uint8_t> m_least;  // coverage in each block
    size_t m_open_blocks;          // that are not covered all over
    std::optional<Line> m_pending; // the next line decides how it ends
};
