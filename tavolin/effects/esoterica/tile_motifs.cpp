#include "tavolin/effects/esoterica/tile_motifs.h"

#include <cmath>
#include <numbers>

namespace
{

// Rows grow downwards, angles counterclockwise.
PlanePoint step_from(const PlanePoint& point, double degrees)
{
    const double angle = degrees * std::numbers::pi / 180;
    return {point.x + std::cos(angle), point.y - std::sin(angle)};
}

void close_ring(TileMotif& motif, int points)
{
    for (int i = 0; i < points; ++i)
        motif.lines.push_back({i, (i + 1) % points});
}

TileMotif hexagons()
{
    TileMotif motif;
    motif.points = {{}};
    for (const double degrees : {-30, -90, -150})
        motif.points.push_back(step_from(motif.points.back(), degrees));
    motif.lines = {{0, 1}, {1, 2}, {2, 3}};
    const double half_width = std::sqrt(3) / 2;
    motif.a = {2 * half_width, 0};
    motif.b = {half_width, 1.5};
    motif.scale = 2;
    return motif;
}

TileMotif crosses()
{
    TileMotif motif;
    motif.points = {{0, 0}, {1, 0}, {1, 1}, {2, 1}, {2, 2}, {1, 2}, {1, 3}, {0, 3}, {0, 2}, {-1, 2}, {-1, 1}, {0, 1}};
    close_ring(motif, 12);
    motif.a = {3, 1};
    motif.b = {-1, 3};
    return motif;
}

// A ring, with a spoke outwards from every other of its sides' ends.
TileMotif dodecagons()
{
    constexpr int sides = 12;
    TileMotif motif;
    motif.points = {{}};
    for (int i = 1; i < sides; ++i)
        motif.points.push_back(step_from(motif.points.back(), -30 * (i - 1)));
    close_ring(motif, sides);
    int from = 1;
    for (const double degrees : {60, 60, 0, 0, -60, -60}) {
        motif.lines.push_back({from, int(motif.points.size())});
        motif.points.push_back(step_from(motif.points[size_t(from++)], degrees));
    }
    motif.a = motif.points[14] - motif.points[10];
    motif.b = motif.points[8] - motif.points[12];
    return motif;
}

// The same, divided by three lines through the middle.
TileMotif cut_dodecagons()
{
    TileMotif motif = dodecagons();
    const int first = int(motif.points.size());
    for (size_t i = 1; i < 12; i += 2)
        motif.points.push_back(middle_of(motif.points[i], motif.points[(i + 1) % 12]));
    for (int i = 0; i < 3; ++i)
        motif.lines.push_back({first + i, first + i + 3});
    return motif;
}

} // namespace

TileMotif tile_motif(TilePattern pattern)
{
    switch (pattern) {
    case TilePattern::Hexagons:
        return hexagons();
    case TilePattern::Triangles:
        return {
            {{0, 0}, {1, 0}, {0.5, std::sqrt(3) / 2}}, {{0, 1}, {1, 2}, {2, 0}}, {1, 0}, {0.5, std::sqrt(3) / 2}, 3};
    case TilePattern::Crosses:
        return crosses();
    case TilePattern::Dodecagons:
        return dodecagons();
    case TilePattern::CutDodecagons:
        return cut_dodecagons();
    case TilePattern::Squares:
        break;
    }
    return {{{0, 0}, {1, 0}, {1, 1}}, {{0, 1}, {1, 2}}, {1, 0}, {0, 1}, 1};
}
