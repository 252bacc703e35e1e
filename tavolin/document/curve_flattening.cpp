#include "tavolin/document/curve_flattening.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr Fixed whole = 0x10000;
constexpr int deepest_piece = 8;

int32_t middle(int32_t a, int32_t b)
{
    return int32_t((int64_t(a) + b) / 2);
}

TNxPoint middle(TNxPoint a, TNxPoint b)
{
    return {middle(a.x, b.x), middle(a.y, b.y)};
}

// From the line between both ends.
double distance_from_chord(const CurveSegment& curve, TNxPoint point)
{
    const double dx = double(curve.end.x) - curve.start.x, dy = double(curve.end.y) - curve.start.y;
    const double px = double(point.x) - curve.start.x, py = double(point.y) - curve.start.y;
    const double square = dx * dx + dy * dy;
    const double along = square == 0 ? 0 : std::clamp((px * dx + py * dy) / square, 0.0, 1.0);
    return std::hypot(px - along * dx, py - along * dy);
}

class Flattener
{
public:
    Flattener(Fixed tolerance, std::vector<CurveVertex>& vertices) : m_tolerance(tolerance), m_vertices(vertices) {}

    void AddPiece(const CurveSegment& piece, Fixed from, Fixed to, int depth)
    {
        const TNxPoint inner = middle(piece.c1, piece.c2);
        const TNxPoint l1 = middle(piece.start, piece.c1), l2 = middle(l1, inner);
        const TNxPoint r2 = middle(piece.c2, piece.end), r1 = middle(inner, r2);
        const TNxPoint half = middle(l2, r1);
        const Fixed t = middle(from, to);
        // A curve that swings to both sides crosses its chord in the middle, far from its controls. Those of a simple
        // bend are never three times as far from the chord as its middle.
        const bool is_flat = depth > 0 && distance_from_chord(piece, half) < m_tolerance &&
                             distance_from_chord(piece, piece.c1) < 3.0 * m_tolerance &&
                             distance_from_chord(piece, piece.c2) < 3.0 * m_tolerance;
        if (is_flat || depth == deepest_piece) {
            m_vertices.push_back({half, t});
            m_vertices.push_back({piece.end, to});
            return;
        }
        AddPiece({piece.start, l1, l2, half}, from, t, depth + 1);
        AddPiece({half, r1, r2, piece.end}, t, to, depth + 1);
    }

private:
    const Fixed m_tolerance;
    std::vector<CurveVertex>& m_vertices;
};

} // namespace

std::vector<CurveVertex> flatten_segment(const CurveSegment& curve, Fixed tolerance)
{
    std::vector<CurveVertex> vertices = {{curve.start, 0}};
    if (curve.IsStraight())
        vertices.push_back({curve.end, whole});
    else
        Flattener(tolerance, vertices).AddPiece(curve, 0, whole, 0);
    return vertices;
}
