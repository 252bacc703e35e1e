#include "tavolin/shapes/stroke_fitting.h"

#include "bristlon/shared/fixed_math.h"
#include "nxcore/geometry/plane_point.h"
#include "platform/toolbox/fixed.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>

namespace
{

struct FitPoint {
    PlanePoint place;
    PlanePoint in, out;      // directions of length 1
    double turn = 0;         // towards the next point
    double straightness = 0; // 1: the stroke goes straight on
};

// Divides a stroke where its bend changes, and finds a cubic curve for each piece.
class StrokeFitter
{
public:
    StrokeFitter(std::span<const TNxPoint> points, bool closed) : m_closed(closed), m_count(int(points.size()))
    {
        for (const TNxPoint point : points)
            m_points.push_back({in_pixels(point), {}, {}});
        FindDirections();
        FindTurns();
    }

    std::vector<ShapePoint> Fit()
    {
        int start = 0;
        for (int i = 1; i < m_count; ++i) {
            const bool is_last = i + 1 == m_count;
            if (!is_last && (At(i).place - At(start).place).Length() < shortest_piece)
                continue;
            if (IsBoundary(i)) {
                FitPiece(start, i);
                start = i;
            }
        }
        const int end = m_closed ? m_count : m_count - 1;
        if (start < end)
            FitPiece(start, end);
        if (!m_closed) {
            const TNxPoint last = ToFixed(At(m_count - 1).place);
            m_made.push_back({0, last, last, last});
        }
        return std::move(m_made);
    }

private:
    static constexpr double shortest_piece = 20; // pixels
    static constexpr double most_error = 5;

    const FitPoint& At(int index) const { return m_points[size_t((index + m_count) % m_count)]; }
    FitPoint& At(int index) { return m_points[size_t((index + m_count) % m_count)]; }
    bool IsEnd(int index) const { return !m_closed && (index == 0 || index == m_count - 1); }

    void FindDirections()
    {
        for (int i = m_closed ? 0 : 1; i < m_count; ++i)
            At(i).in = At(i - 1).out = (At(i).place - At(i - 1).place).Unit();
        std::vector<PlanePoint> tangents;
        for (const FitPoint& point : m_points)
            tangents.push_back((point.in + point.out).Unit());
        for (int i = 0; i < m_count; ++i)
            if (!IsEnd(i))
                At(i).in = At(i).out = tangents[size_t(i)];
    }

    void FindTurns()
    {
        for (int i = 0; i < m_count - !m_closed; ++i) {
            const PlanePoint t = At(i).out, u = At(i + 1).in;
            At(i).turn = cross(t, u);
            At(i).straightness = std::pow(std::max(0.0, dot(t, u)), 32);
        }
        const std::vector<FitPoint> rough = m_points;
        const auto smooth = [&](int i, double FitPoint::*value) {
            const auto at = [&](int k) { return rough[size_t((k + m_count) % m_count)].*value; };
            At(i).*value = (at(i - 1) + 2 * at(i) + at(i + 1)) / 4;
        };
        for (int i = m_closed ? 0 : 2; i < (m_closed ? m_count : m_count - 2); ++i) {
            smooth(i, &FitPoint::turn);
            smooth(i, &FitPoint::straightness);
        }
    }

    bool IsBoundary(int i) const
    {
        if (IsEnd(i))
            return false;
        const FitPoint &before = At(i - 1), &here = At(i), &after = At(i + 1);
        const bool inside = m_closed || (i > 1 && i < m_count - 2);
        const bool straightest = here.straightness > before.straightness && here.straightness > after.straightness;
        if (inside && straightest && (here.turn * before.turn < 0 || here.turn * after.turn < 0))
            return true;
        const auto goes_on = [](double a, double b, double c) { return (a < b && b < c) || (a > b && b > c); };
        return goes_on(before.place.x, here.place.x, after.place.x) !=
               goes_on(before.place.y, here.place.y, after.place.y);
    }

    struct Handles {
        double first = 0, last = 0; // lengths
        double error = 1000000, across = 1000000;
    };

    // The curve whose middle comes nearest to one of the points between.
    Handles FindHandles(int from, int to) const
    {
        const PlanePoint start = At(from).place, end = At(to).place, t0 = At(from).out, t3 = At(to).in;
        Handles best;
        for (int i = from + 1; i < to; ++i) {
            const PlanePoint place = At(i).place, t = At(i).out;
            const auto length = [&](PlanePoint anchor, double divisor) {
                return 4.0 / 3 * cross(anchor - place, t) / (divisor != 0 ? divisor : 1);
            };
            const double first = length(start, cross(t, t0)), last = length(end, cross(t3, t));
            const PlanePoint middle = (start + end) * 0.5 + (t0 * first - t3 * last) * 0.375;
            const PlanePoint tangent = (end - start - (t0 * first + t3 * last) * 0.5).Unit();
            const double across = std::abs(cross(tangent, place - middle));
            const double error = across + std::abs(dot(tangent, place - middle));
            if (first >= 0 && last >= 0 && error < best.error)
                best = {first, last, error, across};
        }
        return best;
    }

    void FitPiece(int from, int to)
    {
        const PlanePoint chord = At(to).place - At(from).place;
        if (to - from < 2) {
            Append(from, to, chord.Length() / 3, chord.Length() / 3);
            return;
        }
        double turned = 0;
        for (int i = from + 1; i < to; ++i)
            turned += std::abs(At(i).turn);
        const Handles found = FindHandles(from, to);
        const PlanePoint along = chord.Unit();
        const bool fits = turned <= std::numbers::pi / 2 && found.across <= most_error &&
                          found.first * dot(At(from).out, along) <= chord.Length() &&
                          found.last * dot(At(to).in, along) <= chord.Length();
        if (fits) {
            Append(from, to, found.first, found.last);
            return;
        }
        const int middle = (from + to) / 2;
        FitPiece(from, middle);
        FitPiece(middle, to);
    }

    void Append(int from, int to, double first, double last)
    {
        const PlanePoint start = At(from).place, end = At(to).place;
        m_made.push_back({0, ToFixed(start), ToFixed(start + At(from).out * first), ToFixed(end - At(to).in * last)});
    }

    static TNxPoint ToFixed(PlanePoint place) { return {nearest_fixed(place.x), nearest_fixed(place.y)}; }

    const bool m_closed;
    const int m_count;
    std::vector<FitPoint> m_points;
    std::vector<ShapePoint> m_made;
};

// The curve is held against points: without any on it, a straight side could bulge.
void add_points_between(TNxPoint from, TNxPoint to, std::vector<TNxPoint>& line)
{
    constexpr double distance = 10 * 65536.0;
    const double x = double(to.x) - from.x, y = double(to.y) - from.y;
    const int count = int(std::hypot(x, y) / distance);
    for (int i = 1; i < count; ++i)
        line.push_back({from.x + Fixed(std::lround(x * i / count)), from.y + Fixed(std::lround(y * i / count))});
}

} // namespace

std::vector<TNxPoint> reduce_stroke_points(std::span<const TNxPoint> points)
{
    constexpr Fixed sixteenth = 0x1000;
    std::vector<TNxPoint> apart;
    for (size_t i = 0; i < points.size(); ++i) {
        const bool is_doubled = i + 1 < points.size() &&
                                std::abs(int64_t(points[i].x) - points[i + 1].x) <= sixteenth &&
                                std::abs(int64_t(points[i].y) - points[i + 1].y) <= sixteenth;
        if (!is_doubled)
            apart.push_back(points[i]);
    }
    std::vector<TNxPoint> kept;
    std::vector<bool> ends_run; // of three points or more in a line
    for (const TNxPoint point : apart) {
        const size_t count = kept.size();
        const bool in_line =
            count >= 2 && FixMul(kept[count - 1].x - kept[count - 2].x, point.y - kept[count - 1].y) ==
                              FixMul(point.x - kept[count - 1].x, kept[count - 1].y - kept[count - 2].y);
        if (in_line) {
            kept.back() = point;
            ends_run.back() = true;
        } else {
            kept.push_back(point);
            ends_run.push_back(false);
        }
    }
    std::vector<TNxPoint> line;
    for (size_t i = 0; i < kept.size(); ++i) {
        if (ends_run[i])
            add_points_between(kept[i - 1], kept[i], line);
        line.push_back(kept[i]);
    }
    return line;
}

std::vector<ShapePoint> fit_stroke(std::span<const TNxPoint> points, bool closed)
{
    if (points.size() < 2)
        return {};
    return StrokeFitter(points, closed && points.size() > 2).Fit();
}
