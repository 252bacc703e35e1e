#include "bristlon/deform/spine.h"

#include "bristlon/engine/state.h"

#include <algorithm>
#include <numbers>

namespace bristlon
{

namespace
{

using std::numbers::pi;

double boost()
{
    return limited(variant().boost, 1);
}

// Large tips bend less often, which the eye does not miss.
int steps_between_bends()
{
    const double radius = limited(variant().radius, 10000);
    const double slow = std::max(radius, 25.0), fast = std::max(radius / 5, 5.0);
    return int(slow + (fast - slow) * boost());
}

} // namespace

CSpine::CSpine(double x, double y, double reach, double lean, bool in_blade, const TipMaterial& material)
    : CSqp({.variables = in_blade ? joints : 2 * joints,
            .equalities = 0,
            .inequalities = joints,
            .iterations = 20,
            .tolerance = 0.0001}),
      m_in_blade(in_blade),
      m_friction((material.friction + 0.25) * 0.05)
{
    if (m_in_blade) {
        m_mount = joint_frame(x, x >= 0 ? 3 * pi / 4 : pi / 4, pi / 4, -pi / 2);
        m_rest[0].first = x < 0 ? 3 * pi / 4 : pi / 4;
    } else {
        m_mount = joint_frame(std::hypot(x, y), pi / 2, 0, std::atan2(y, x));
        m_rest[0].first = lean;
    }
    constexpr double whole = joints * (joints + 1) / 2.0;
    const double share = m_in_blade && reach > 0 ? 1 - std::abs(x) / reach : 1;
    for (int j = 0; j < joints; ++j) {
        const double left = joints - j;
        m_lengths[size_t(j)] = material.length * left / whole * share;
        m_stiffness[size_t(j)] =
            10 * left * std::pow(5, material.rigidity * left) / (joints * std::pow(5, material.rigidity * joints));
    }
    Rest();
}

void CSpine::Rest()
{
    m_angles = m_rest;
    m_bend_step = {};
    m_steps_left = 0;
    m_places = m_before = {};
    m_pen = m_pen_way = {};
}

CSpine::Places CSpine::PlacesFor(const std::array<Angles, joints>& angles) const
{
    Places places;
    Frame frame = m_root;
    for (size_t j = 0; j < joints; ++j) {
        // The root turns about its own length where the others bend to the side.
        const double second = angles[j].second;
        frame = joint_frame(m_lengths[j], angles[j].first, j ? second : 0, j ? 0 : second).In(frame);
        places[j] = frame.origin;
    }
    return places;
}

std::array<CSpine::Angles, CSpine::joints> CSpine::AnglesFrom(std::span<const double> x) const
{
    std::array<Angles, joints> angles = m_angles;
    for (size_t j = 0; j < joints; ++j) {
        if (m_in_blade) {
            angles[j].second = x[j];
        } else {
            angles[j].first = x[j];
            angles[j].second = x[joints + j];
        }
    }
    return angles;
}

double CSpine::BendFromRest(const std::array<Angles, joints>& angles, size_t joint) const
{
    const double first = angles[joint].first - m_rest[joint].first,
                 second = angles[joint].second - m_rest[joint].second;
    return m_in_blade ? std::abs(second) : std::acos(std::clamp(std::cos(first) * std::cos(second), -1.0, 1.0));
}

// The work of bending and of dragging over the paper; no joint may lie below it.
double CSpine::Evaluate(std::span<const double> x, std::span<double> constraints) const
{
    constexpr double touching = 0.01;
    const std::array<Angles, joints> angles = AnglesFrom(x);
    const Places places = PlacesFor(angles);
    double work = 0, strain = 0;
    for (size_t j = 0; j < joints; ++j) {
        constraints[j] = -places[j].z;
        const double bend = BendFromRest(angles, j);
        work += 0.5 * m_stiffness[j] * bend * bend;
        if (j == 0)
            continue;
        strain += bend / pi * m_stiffness[j];
        if (m_before[j].z >= touching)
            continue;
        SpacePoint along = m_before[j] - m_before[j - 1];
        constexpr double shortest = 0.001;
        if (const double length = along.Length(); length > shortest)
            along = 1 / length * along;
        work += (places[j] - m_before[j]).Length() * strain * std::hypot(along.x, along.y) *
                (1 + dot(along, m_pen_way) * m_friction);
    }
    return work;
}

// Works out now and then where the bending leads, and goes there in even steps: a jump would show in the stroke.
void CSpine::Bend()
{
    if (m_steps_left == 0) {
        m_steps_left = steps_between_bends() + 1;
        PlanBend(m_steps_left);
    }
    --m_steps_left;
    for (size_t j = 0; j < joints; ++j) {
        m_angles[j].first += m_bend_step[j].first;
        m_angles[j].second += m_bend_step[j].second;
    }
}

void CSpine::PlanBend(int steps)
{
    m_bend_step = {};
    std::array<double, 2 * joints> x{};
    for (size_t j = 0; j < joints; ++j) {
        if (m_in_blade) {
            x[j] = m_angles[j].second;
        } else {
            x[j] = m_angles[j].first;
            x[joints + j] = m_angles[j].second = std::fmod(m_angles[j].second, 2 * pi);
        }
    }
    if (!Solve(std::span(x).first(m_in_blade ? joints : 2 * joints)))
        return;
    const std::array<Angles, joints> solved = AnglesFrom(x);
    const double fastest = pi / 32 * (1 + boost());
    const auto step = [=](double angle, double wanted) {
        const double change = wanted - angle;
        return change * std::max(0.1, 1 - std::abs(change) / fastest) / steps;
    };
    for (size_t j = 0; j < joints; ++j)
        m_bend_step[j] = {step(m_angles[j].first, solved[j].first), step(m_angles[j].second, solved[j].second)};
}

void CSpine::Place(const SpacePoint& pen, const Frame& base, bool bend)
{
    m_pen_way = pen - m_pen;
    if (const double way = m_pen_way.Length(); way > 0)
        m_pen_way = 1 / way * m_pen_way;
    m_pen = pen;
    m_root = m_mount.In(base);
    m_root.origin = m_root.origin + pen;
    m_before = m_places;
    m_places = PlacesFor(m_angles);
    if (bend) {
        Bend();
        m_places = PlacesFor(m_angles);
    }
}

} // namespace bristlon
