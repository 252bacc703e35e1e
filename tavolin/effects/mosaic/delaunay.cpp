#include "tavolin/effects/mosaic/delaunay.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr double same_place = 1e-6;
constexpr int most_steps = 1000000; // rounding might lead around in circles

bool is_counterclockwise(PlanePoint a, PlanePoint b, PlanePoint c)
{
    return cross(b - a, c - a) < 0;
}

// Whether d lies within the circle around a, b and c.
bool in_circle(PlanePoint a, PlanePoint b, PlanePoint c, PlanePoint d)
{
    a = a - d;
    b = b - d;
    c = c - d;
    return dot(b, b) * cross(a, c) - dot(a, a) * cross(b, c) - dot(c, c) * cross(a, b) > 0;
}

bool are_same(PlanePoint a, PlanePoint b)
{
    return (a - b).Length() < same_place;
}

PlanePoint circumcentre(const DelaunayTriangulation::Triangle& triangle)
{
    const auto& [a, b, c] = triangle;
    const PlanePoint to_b = b - a, to_c = c - a;
    const double scale = 0.5 / cross(to_b, to_c);
    return a + PlanePoint{to_c.y * dot(to_b, to_b) - to_b.y * dot(to_c, to_c),
                          to_b.x * dot(to_c, to_c) - to_c.x * dot(to_b, to_b)} *
                   scale;
}

PlanePoint middle_of_gravity(const DelaunayTriangulation::Triangle& triangle)
{
    return (triangle[0] + triangle[1] + triangle[2]) * (1.0 / 3);
}

} // namespace

// --- Edges

DelaunayTriangulation::Edge* DelaunayTriangulation::Edge::Turned(int quarters) const
{
    return const_cast<Edge*>(this) - turn + ((turn + quarters) & 3);
}

DelaunayTriangulation::Edge* DelaunayTriangulation::Make(PlanePoint from, PlanePoint to)
{
    std::array<Edge, 4>& edges = m_edges.emplace_back().edges;
    for (uint8_t i = 0; i < 4; ++i) {
        edges[i].turn = i;
        edges[i].number = m_edges.size() - 1;
    }
    edges[0].next = &edges[0];
    edges[1].next = &edges[3];
    edges[2].next = &edges[2];
    edges[3].next = &edges[1];
    edges[0].origin = from;
    edges[2].origin = to;
    return &edges[0];
}

// Joins the rings around two origins, or parts them.
void DelaunayTriangulation::Splice(Edge* a, Edge* b)
{
    Edge* const behind_a = a->next->Turned(1);
    Edge* const behind_b = b->next->Turned(1);
    std::swap(a->next, b->next);
    std::swap(behind_a->next, behind_b->next);
}

DelaunayTriangulation::Edge* DelaunayTriangulation::Connect(Edge* a, Edge* b)
{
    Edge* const made = Make(a->End(), b->origin);
    Splice(made, a->NextLeft());
    Splice(made->Reverse(), b);
    return made;
}

void DelaunayTriangulation::Remove(Edge* edge)
{
    Splice(edge, edge->Previous());
    Splice(edge->Reverse(), edge->Reverse()->Previous());
    m_edges[edge->number].removed = true;
}

void DelaunayTriangulation::Swap(Edge* edge)
{
    Edge* const a = edge->Previous();
    Edge* const b = edge->Reverse()->Previous();
    Splice(edge, a);
    Splice(edge->Reverse(), b);
    Splice(edge, a->NextLeft());
    Splice(edge->Reverse(), b->NextLeft());
    edge->origin = a->End();
    edge->Reverse()->origin = b->End();
}

// --- Points

DelaunayTriangulation::DelaunayTriangulation(PlanePoint a, PlanePoint b, PlanePoint c) : m_first{a, b, c}
{
    Edge* const ab = Make(a, b);
    Edge* const bc = Make(b, c);
    Edge* const ca = Make(c, a);
    Splice(ab->Reverse(), bc);
    Splice(bc->Reverse(), ca);
    Splice(ca->Reverse(), ab);
    m_start = ab;
}

bool DelaunayTriangulation::HoldsInFirstTriangle(PlanePoint place) const
{
    const auto& [a, b, c] = m_first;
    const bool way = is_counterclockwise(a, b, c);
    return is_counterclockwise(a, b, place) == way && is_counterclockwise(b, c, place) == way &&
           is_counterclockwise(c, a, place) == way;
}

DelaunayTriangulation::Edge* DelaunayTriangulation::Locate(PlanePoint place) const
{
    const auto is_right_of = [place](const Edge* edge) {
        return is_counterclockwise(place, edge->End(), edge->origin);
    };
    Edge* edge = m_start;
    for (int i = 0; i < most_steps; ++i) {
        if (are_same(place, edge->origin) || are_same(place, edge->End()))
            return edge;
        if (is_right_of(edge))
            edge = edge->Reverse();
        else if (!is_right_of(edge->next))
            edge = edge->next;
        else if (!is_right_of(edge->PreviousToEnd()))
            edge = edge->PreviousToEnd();
        else
            return edge;
    }
    return nullptr;
}

bool DelaunayTriangulation::Insert(PlanePoint site)
{
    Edge* edge = HoldsInFirstTriangle(site) ? Locate(site) : nullptr;
    if (!edge || are_same(site, edge->origin) || are_same(site, edge->End()))
        return false;
    const PlanePoint way = edge->End() - edge->origin;
    if (std::abs(cross(way.Unit(), site - edge->origin)) < same_place) { // on the edge
        edge = edge->Previous();
        Remove(edge->next);
    }

    // Edges to all corners around it
    Edge* spoke = Make(edge->origin, site);
    Splice(spoke, edge);
    m_start = spoke;
    do {
        spoke = Connect(edge, spoke->Reverse());
        edge = spoke->Previous();
    } while (edge->NextLeft() != m_start);

    // Edges whose triangles have the new point in their circle
    for (int i = 0; i < most_steps; ++i) {
        const Edge* const before = edge->Previous();
        if (is_counterclockwise(before->End(), edge->End(), edge->origin) &&
            in_circle(edge->origin, before->End(), edge->End(), site)) {
            Swap(edge);
            edge = edge->Previous();
        } else if (edge->next == m_start) {
            return true;
        } else {
            edge = edge->next->next->Reverse();
        }
    }
    return false;
}

// --- What it consists of

template <class Use>
void DelaunayTriangulation::ForEachEdge(const Use& use) const
{
    for (const Edges& four : m_edges)
        if (!four.removed)
            for (const size_t direction : {0, 2})
                use(four.edges[direction]);
}

std::vector<DelaunayTriangulation::Triangle> DelaunayTriangulation::Triangles() const
{
    std::vector<Triangle> triangles;
    ForEachEdge([&](const Edge& edge) {
        const Edge* const second = edge.NextLeft();
        const Edge* const third = second->NextLeft();
        if (edge.number < second->number && edge.number < third->number &&
            is_counterclockwise(edge.origin, second->origin, third->origin))
            triangles.push_back({edge.origin, second->origin, third->origin});
    });
    return triangles;
}

std::vector<DelaunayTriangulation::Cell> DelaunayTriangulation::Cells(Middle middle) const
{
    std::vector<Cell> cells;
    ForEachEdge([&](const Edge& first) {
        Cell cell = {first.origin, {}};
        const Edge* edge = &first;
        do {
            const Triangle triangle = {edge->origin, edge->End(), edge->next->End()};
            if (edge->number < first.number || !is_counterclockwise(triangle[0], triangle[1], triangle[2]))
                return; // another edge stands for this point, or there is no triangle: the point lies at the border
            cell.corners.push_back(middle == Middle::OfCircle ? circumcentre(triangle) : middle_of_gravity(triangle));
            edge = edge->next;
        } while (edge != &first);
        cells.push_back(std::move(cell));
    });
    return cells;
}
