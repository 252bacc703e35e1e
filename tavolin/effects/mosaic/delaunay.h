#pragma once

#include "nxcore/geometry/plane_point.h"

#include <array>
#include <cstdint>
#include <deque>
#include <vector>

// Triangles between points, such that no point lies within the circle around any triangle. Points come one by one into
// a first triangle. Coordinates are pixels of a picture, whose y axis points down; corners run the other way round than
// the clock.
//
// Edges are kept with their duals, those between the faces on their sides, so that every neighbour is one step away.
class DelaunayTriangulation
{
public:
    DelaunayTriangulation(PlanePoint a, PlanePoint b, PlanePoint c);
    DelaunayTriangulation(const DelaunayTriangulation&) = delete;
    DelaunayTriangulation& operator=(const DelaunayTriangulation&) = delete;

    // False: it lies on another point, or outside of the first triangle.
    bool Insert(PlanePoint site);

    using Triangle = std::array<PlanePoint, 3>;
    std::vector<Triangle> Triangles() const;

    // Around each point that is no corner of the first triangle: the middles of its triangles.
    enum class Middle { OfCircle, OfGravity };
    struct Cell {
        PlanePoint site;
        std::vector<PlanePoint> corners;
    };
    std::vector<Cell> Cells(Middle middle) const;

private:
    // Four of them are one edge: it, its dual, and both the other way round.
    struct Edge {
        Edge* next = nullptr; // from the same origin, the other way round than the clock
        PlanePoint origin;    // of edges between points
        uint8_t turn = 0;     // its place among the four
        size_t number = 0;    // of the four

        Edge* Turned(int quarters) const;
        Edge* Reverse() const { return Turned(2); }
        Edge* Previous() const { return Turned(1)->next->Turned(1); } // from the same origin
        Edge* NextLeft() const { return Turned(3)->next->Turned(1); } // around the face on its left
        Edge* PreviousToEnd() const { return Turned(3)->next->Turned(3); }
        PlanePoint End() const { return Reverse()->origin; }
    };
    struct Edges {
        std::array<Edge, 4> edges;
        bool removed = false;
    };

    Edge* Make(PlanePoint from, PlanePoint to);
    static void Splice(Edge* a, Edge* b);
    Edge* Connect(Edge* a, Edge* b); // from the end of one to the origin of the other
    void Remove(Edge* edge);
    static void Swap(Edge* edge); // to the other diagonal of the triangles on its sides
    bool HoldsInFirstTriangle(PlanePoint place) const;
    Edge* Locate(PlanePoint place) const; // null: it was not found

    template <class Use>
    void ForEachEdge(const Use& use) const; // in both directions

    std::deque<Edges> m_edges;
    Edge* m_start = nullptr;
    const Triangle m_first;
};
