#pragma once

#include "tavolin/text/text_geometry.h"

#include <cstdint>
#include <optional>
#include <vector>

class BigEndianReader;
class BigEndianWriter;

// How letters stand on the line below a text.
enum class CurveMode : int32_t {
    Straight = 0, // the text only begins where the curve does
    Upright = 1,  // letters follow the curve and keep one direction
    Turning = 2,  // letters follow the curve and turn with it
};

enum class CurveNodeKind : int32_t { Plain = 0, Smooth = 1, Corner = 2 };

// A piece of the curve: from the end of the piece before to `end`.
struct CurveNode {
    PlanePoint c1, c2, end;
    CurveNodeKind kind = CurveNodeKind::Plain; // of the joint at `end`
    size_t last_vertex = 0;                    // where the piece ends in the chain of lines
};

// The line on which a text stands. It has a place even when the text is straight: there the first line begins.
//
// Handles have keys: 0 is the start, i the end of piece i - 1; behind them come those of the chosen anchor's two
// control points.
class DTCurveTransformation
{
public:
    DTCurveTransformation() { SetCurveDefault(); }

    // --- Where points of the text go. `reference` is a point on the line of text that the others keep their places to.
    PlanePoint CurvePointAt(PlanePoint point, PlanePoint reference) const;

    CurveMode Mode() const { return m_mode; }
    bool IsCurved() const { return m_mode != CurveMode::Straight && m_vertices.size() > 1; }
    void SetCurveMode(CurveMode mode) { m_mode = mode; }
    float Centering() const { return m_centering; }
    void SetCurveCentering(float part_of_length) { m_centering = part_of_length; }
    void SetGlyphOrientationAngle(double degrees); // of upright letters; texts pass their angle, which is in radians

    // --- The curve
    PlanePoint Origin() const { return m_origin; }
    double Angle() const { return m_angle; } // 0 to 2 pi
    const std::vector<CurveNode>& Nodes() const { return m_nodes; }
    const std::vector<PlanePoint>& Vertices() const { return m_vertices; } // lines that look like the curve
    void SetCurveDefault();
    void TranslateCurve(PlanePoint by);
    bool RotateCurve(double radians);    // around the start; false: no change
    void ScaleCurve(double x, double y); // from the start

    // --- Handles. -1: none.
    int SelectedNode() const { return m_selected; }
    void SelectCurveNode(int key) { m_selected = key; }
    std::vector<PlanePoint> SelectedControls() const;
    int FindHandleAt(PlanePoint point, double tolerance) const;

    struct HandleMove {
        bool mirrored = false; // the control point opposite follows with the same length
        bool toggles = false;  // a joint becomes a corner, or smooth again
    };
    void MoveHandleTo(int key, PlanePoint point, HandleMove how);

    // Divides the piece below the point, or lengthens the curve up to it. Answers the new handle; -1: there was one.
    int InsertCurvePoint(PlanePoint point, double tolerance);
    bool DeleteCurvePoint(int key);

    // --- As documents and scripts keep it: without its place, and not turned
    static constexpr size_t most_nodes = 4096;
    size_t CurveRecordSize() const { return 12 + 28 * m_nodes.size(); }
    void WriteCurveRecord(BigEndianWriter& record) const;
    bool ReadCurveRecord(BigEndianReader& record); // false: unusable, and nothing changed

private:
    static constexpr double first_length = 1; // the curve's start counts as one unit along it

    PlanePoint StartOf(size_t node) const { return node == 0 ? m_origin : m_nodes[node - 1].end; }
    int ControlKey(bool leaving) const { return int(m_nodes.size()) + (leaving ? 2 : 1); }
    std::optional<PlanePoint> HandlePoint(int key) const;
    void MoveAnchor(int key, PlanePoint to);
    void MoveControl(bool leaving, PlanePoint to, HandleMove how);
    void RebuildPolyline();
    void SubdivideBezier(PlanePoint start, PlanePoint c1, PlanePoint c2, PlanePoint end, int depth);
    void AddVertex(PlanePoint point);

    PlanePoint m_origin;
    std::vector<CurveNode> m_nodes;
    double m_angle = 0;
    CurveMode m_mode = CurveMode::Straight;
    float m_centering = 0;
    PlanePoint m_across = {0, 1}; // down, for upright letters
    int m_selected = -1;

    std::vector<PlanePoint> m_vertices;
    std::vector<PlanePoint> m_tangents;
    std::vector<double> m_lengths; // along the curve up to each vertex
};
