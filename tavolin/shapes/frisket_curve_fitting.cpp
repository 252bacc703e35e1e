#include "bristlon/shared/fixed_math.h"
#include "nxcore/geometry/plane_point.h"
#include "tavolin/document/curve_flattening.h"
#include "tavolin/document/frisket.h"
#include "tavolin/shapes/frisket_curves.h"

#include <algorithm>
#include <cmath>
#include <numbers>

// Curves along a polygon. It is cut where its direction jumps, where it turns the other way, and where it turns back
// across or down; between two cuts one curve follows it, or more where one strays too far.

namespace
{

constexpr uint32_t smooth_segment = 0x10000;
constexpr double cosine_of_10 = 0.98481, cosine_of_45 = 0.7071, cosine_of_70 = 0.342;

struct FitPoint {
    PlanePoint place;
    PlanePoint in, out; // directions, of length 1
    double length = 0;  // to the next point
    double turn = 0;    // on the way there: the sine
    double weight = 0;  // near 1 where it is straight
    bool corner = false;
    bool straight = false; // a straight line leaves it

    double TurnCosine() const { return dot(in, out); }
};

class CurveFitter
{
public:
    CurveFitter(frisket& path, bool tight) : m_path(path)
    {
        for (size_t i = 0; i + 1 < path.points.size(); ++i) {
            FitPoint point;
            point.place = in_pixels(path.points[i]);
            m_points.push_back(point);
        }
        FindStraightLines(tight);
        FindCorners();
        FindTurns();
        m_points.push_back(m_points.front());
    }

    void Fit()
    {
        m_path.control_points.clear();
        const size_t last = m_points.size() - 2;
        size_t first = 0; // of the current run
        for (size_t j = 1; j < last; ++j) {
            if (m_points[j - 1].straight) {
                FitRun(first, j - 1);
                AddLine(j - 1);
                first = j;
            } else if (IsCut(j)) {
                FitRun(first, j);
                first = j;
            }
        }
        if (m_points[last - 1].straight) {
            FitRun(first, last - 1);
            AddLine(last - 1);
            AddLine(last);
        } else if (m_points[last].corner || m_points[last].straight) {
            FitRun(first, last);
            AddLine(last);
        } else {
            FitRun(first, last + 1);
        }
    }

private:
    size_t Count() const { return m_points.size(); }
    FitPoint& Next(size_t i) { return m_points[(i + 1) % Count()]; }
    FitPoint& Previous(size_t i) { return m_points[(i + Count() - 1) % Count()]; }

    void FindStraightLines(bool tight)
    {
        const auto [left, right] = std::ranges::minmax(m_path.points, {}, &TNxPoint::x);
        const auto [top, bottom] = std::ranges::minmax(m_path.points, {}, &TNxPoint::y);
        const double size = (double(right.x) - left.x + bottom.y - top.y) / 2 / 65536;
        for (size_t i = 0; i < Count(); ++i)
            m_points[i].length = (Next(i).place - m_points[i].place).Length();
        for (size_t i = 0; i < Count(); ++i) {
            const PlanePoint here = m_points[i].place, next = Next(i).place;
            const PlanePoint before = here - Previous(i).place, after = next - here;
            const PlanePoint beyond = m_points[(i + 2) % Count()].place - next;
            const auto offset = [](double area, double length) { return std::abs(length > 0 ? area / length : area); };
            const double d1 = offset(cross(before, after), after.Length());
            const double d2 = offset(cross(after, beyond), beyond.Length());
            const bool sharp = tight ? d1 >= 2 && d2 >= 2 : d1 >= 0.1 && d2 >= 0.1 && std::abs(d1 - d2) >= 2.5;
            m_points[i].straight = m_points[i].length > size / 3 || sharp;
        }
    }

    void FindCorners()
    {
        for (size_t i = 0; i < Count(); ++i)
            m_points[i].out = Next(i).in = (Next(i).place - m_points[i].place).Unit();
        for (FitPoint& point : m_points)
            point.corner = point.TurnCosine() <= 0;
        for (size_t i = 0; i < Count(); ++i) {
            FitPoint& point = m_points[i];
            const double cosine = point.TurnCosine();
            const auto ends_a_curve = [](const FitPoint& beside) {
                return beside.corner || beside.TurnCosine() > cosine_of_10;
            };
            if (cosine > 0 && cosine < cosine_of_45 && ends_a_curve(Next(i)) && ends_a_curve(Previous(i)))
                point.corner = true;
            if (point.straight) {
                point.corner = point.corner || cosine < cosine_of_10;
                Next(i).corner = Next(i).corner || Next(i).TurnCosine() < cosine_of_10;
            }
        }
        for (size_t i = 0; i < Count(); ++i) // short sides of steps
            if (m_points[i].length <= std::max(Next(i).length, Previous(i).length) / 3 && IsStep(m_points[i]) &&
                IsStep(Next(i)))
                m_points[i].straight = m_points[i].corner = Next(i).corner = true;
        for (FitPoint& point : m_points)
            if (!point.corner)
                point.in = point.out = (point.in + point.out).Unit();
    }

    static bool IsStep(const FitPoint& point) { return point.TurnCosine() > 0 && point.TurnCosine() < cosine_of_70; }

    void FindTurns()
    {
        for (size_t i = 0; i < Count(); ++i) {
            m_points[i].turn = cross(m_points[i].out, Next(i).in);
            m_points[i].weight = std::pow(std::max(0.0, dot(m_points[i].out, Next(i).in)), 32);
        }
        const std::vector<FitPoint> sharp = m_points;
        const auto smooth = [&](size_t i, double FitPoint::*value) {
            return (sharp[(i + Count() - 1) % Count()].*value + 2 * sharp[i].*value + sharp[(i + 1) % Count()].*value) /
                   4;
        };
        for (size_t i = 0; i < Count(); ++i) {
            m_points[i].turn = smooth(i, &FitPoint::turn);
            m_points[i].weight = smooth(i, &FitPoint::weight);
        }
    }

    bool IsCut(size_t j) const
    {
        const FitPoint &before = m_points[j - 1], &here = m_points[j], &after = m_points[j + 1];
        const auto runs_through = [&](double PlanePoint::*side) {
            const double a = before.place.*side, b = here.place.*side, c = after.place.*side;
            return (a < b && b < c) || (a > b && b > c);
        };
        const bool turns_over = here.weight > before.weight && here.weight > after.weight &&
                                (here.turn * before.turn < 0 || here.turn * after.turn < 0);
        return turns_over || here.corner || runs_through(&PlanePoint::x) != runs_through(&PlanePoint::y);
    }

    void FitRun(size_t first, size_t last)
    {
        if (first >= last)
            return;
        const FitPoint &start = m_points[first], &end = m_points[last];
        const PlanePoint chord = end.place - start.place;
        const double length = chord.Length();
        double turns = 0;
        for (size_t i = first + 1; i < last; ++i)
            turns += std::abs(m_points[i].turn);
        const Arms arms = BestArms(first, last, length / 3);
        const PlanePoint c1 = start.place + start.out * arms.start, c2 = end.place - end.in * arms.end;
        const bool fits = turns <= std::numbers::pi / 2 && arms.start * dot(start.out, chord.Unit()) <= length &&
                          arms.end * dot(end.in, chord.Unit()) <= length && PassesAll(first, last, c1, c2);
        if (!fits && last - first > 1) {
            const size_t middle = (first + last) / 2;
            FitRun(first, middle);
            FitRun(middle, last);
            return;
        }
        AddCurve(start.place, c1, c2);
    }

    // Whether a curve passes near every point between its ends.
    bool PassesAll(size_t first, size_t last, PlanePoint c1, PlanePoint c2) const
    {
        constexpr double near = 1.5;
        constexpr int quarter_pixel = 0x4000;
        const std::vector<CurveVertex> line = flatten_segment(
            {Fixed(m_points[first].place), Fixed(c1), Fixed(c2), Fixed(m_points[last].place)}, quarter_pixel);
        size_t piece = 0; // near the point before: the next one lies there, too, or behind it
        for (size_t i = first + 1; i < last; ++i) {
            size_t tried = 0;
            while (DistanceFrom(line[piece].point, line[piece + 1].point, m_points[i].place) > near) {
                if (++tried == line.size())
                    return false;
                piece = (piece + 1) % (line.size() - 1);
            }
        }
        return true;
    }

    static double DistanceFrom(TNxPoint from, TNxPoint to, PlanePoint place)
    {
        const PlanePoint start = in_pixels(from), way = in_pixels(to) - start;
        const PlanePoint offset = place - start;
        const double square = dot(way, way);
        return (offset - way * (square > 0 ? std::clamp(dot(offset, way) / square, 0.0, 1.0) : 0)).Length();
    }

    // How far the control points stand from both ends.
    struct Arms {
        double start, end;
    };

    // The curve should pass the middle at one of the points between, in the same direction.
    Arms BestArms(size_t first, size_t last, double usual) const
    {
        const FitPoint &start = m_points[first], &end = m_points[last];
        Arms best = {usual, usual};
        double least = HUGE_VAL;
        for (size_t i = first + 1; i < last; ++i) {
            const FitPoint& point = m_points[i];
            const auto ratio = [](double a, double b) { return 4.0 / 3 * (b != 0 ? a / b : a); };
            const double a = ratio(cross(point.place - start.place, point.out), cross(start.out, point.out));
            const double b = ratio(cross(point.out, end.place - point.place), cross(point.out, end.in));
            if (a < 0 || b < 0)
                continue;
            const PlanePoint middle = (start.place + end.place) * 0.5 + (start.out * a - end.in * b) * 0.375;
            const PlanePoint along = (end.place - start.place - (start.out * a + end.in * b) * 0.5).Unit();
            const PlanePoint off = point.place - middle;
            const double error = std::abs(cross(along, off)) + std::abs(dot(along, off));
            if (error < least) {
                least = error;
                best = {a, b};
            }
        }
        return best;
    }

    static TNxPoint Fixed(PlanePoint v) { return {nearest_fixed(v.x), nearest_fixed(v.y)}; }

    void AddCurve(PlanePoint from, PlanePoint c1, PlanePoint c2)
    {
        m_path.control_points.push_back({smooth_segment, Fixed(from), Fixed(c1), Fixed(c2)});
    }
    void AddLine(size_t i) { AddCurve(m_points[i].place, m_points[i].place, m_points[i + 1].place); }

    frisket& m_path;
    std::vector<FitPoint> m_points; // while curves are fitted, the first one stands at the end again
};

} // namespace

void fit_frisket_curves(frisket& path, bool tight)
{
    constexpr size_t fewest_points = 4; // with the one that repeats the first
    if (!path.group) {
        clean_frisket_polygon(path);
        if (path.points.size() >= fewest_points) {
            CurveFitter(path, tight).Fit();
            path.flags |= frisket_flag::bezier_closed;
        }
    }
    for (frisket& child : list_members<frisket>(path.children))
        fit_frisket_curves(child, tight);
}
