#pragma once

#include "tavolin/document/pixels/transform_quad.h"

#include <optional>

// How far along a side that is seen in perspective a share `t` of it lies, where the sides across measure `a` at its
// start and `b` at its end.
double perspective_parameter(double a, double b, double t);

// Where the points of a rectangle lie once its corners were pulled, and back. What ran straight from side to side still
// does; the longer of two opposite sides seems nearer. Projected quads show the rectangle as a camera would.
class QuadMapping
{
public:
    explicit QuadMapping(const transform_quad& quad);

    quad_point Map(quad_point place) const; // both in pixels of the picture

    // What a pixel shows of the rectangle.
    struct Source {
        quad_point place;        // from the rectangle's corner
        quad_point across, down; // by how much it changes from pixel to pixel
        float coverage = 0;      // of the pixel by the quad, from 0 to 1
    };
    Source Find(quad_point centre, double pixel_size) const;

    // Of the first pixel of an area that a parallelogram covers with so much room around it; from there on its place
    // changes evenly. None: some of the pixels need a look of their own.
    std::optional<Source> FindInside(const Rect& area, double pixel_size, double margin) const;
    bool Misses(const Rect& area, double pixel_size) const; // surely: the quad covers nothing of it

private:
    struct Side {
        quad_point from, direction;
        double length = 0;

        Side(quad_point from, quad_point to);
        double Distance(quad_point point) const;
    };

    // x = (a u + b v + c) / (g u + h v + 1), y = (d u + e v + f) / (g u + h v + 1)
    struct Projection {
        double a, b, c, d, e, f, g, h;
    };
    static std::optional<Projection> ProjectionOf(const transform_quad& quad);

    Source FindInParallelogram(quad_point from_corner, double pixel_size) const;
    Source FindProjected(quad_point centre, double pixel_size) const;
    std::array<quad_point, 4> SharesOfCorners(const Rect& area, double margin) const;
    float Coverage(quad_point point, quad_point share, double pixel_size) const;
    Source SourceAt(quad_point share) const;

    const quad_point m_start;
    const double m_width, m_height;
    const Side m_top, m_right, m_bottom, m_left;
    const quad_point m_across, m_down, m_twist; // along the top and left sides; what the others differ by

    // Of parallelograms, which most quads are
    const bool m_is_parallelogram;
    const std::optional<Projection> m_projection;
    const Source m_inside;                    // everywhere but its place
    const double m_width_seen, m_height_seen; // from side to side
};
