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
      in_blade_(in_blade),
      friction_((material.friction + 0.25) * 0.05)
{
    if (in_blade_) {
        mount_ = joint_frame(x, x >= 0 ? 3 * pi / 4 : pi / 4, pi / 4, -pi / 2);
        rest_[0].first = x < 0 ? 3 * pi / 4 : pi / 4;
    } else {
        mount_ = joint_frame(std::hypot(x, y), pi / 2, 0, std::atan2(y, x));
        rest_[0].first = lean;
    }
    constexpr double whole = joints * (joints + 1) / 2.0;
    const double share = in_blade_ && reach > 0 ? 1 - std::abs(x) / reach : 1;
    for (int j = 0; j < joints; ++j) {
        const double left = joints - j;
        lengths_[size_t(j)] = material.length * left / whole * share;
        stiffness_[size_t(j)] =
            10 * left * std::pow(5, material.rigidity * left) / (joints * std::pow(5, material.rigidity * joints));
    }
    Rest();
}

void CSpine::Rest()
{
    angles_ = rest_;
    bend_step_ = {};
    steps_left_ = 0;
    places_ = before_ = {};
    pen_ = pen_way_ = {};
}

CSpine::Places CSpine::PlacesFor(const std::array<Angles, joints>& angles) const
{
    Places places;
    Frame frame = root_;
    for (size_t j = 0; j < joints; ++j) {
        // The root turns about its own length where the others bend to the side.
        const double second = angles[j].second;
        frame = joint_frame(lengths_[j], angles[j].first, j ? second : 0, j ? 0 : second).In(frame);
        places[j] = frame.origin;
    }
    return places;
}

std::array<CSpine::Angles, CSpine::joints> CSpine::AnglesFrom(std::span<const double> x) const
{
    std::array<Angles, joints> angles = angles_;
    for (size_t j = 0; j < joints; ++j) {
        if (in_blade_) {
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
    const double first = angles[joint].first - rest_[joint].first, second = angles[joint].second - rest_[joint].second;
    return in_blade_ ? std::abs(second) : std::acos(std::clamp(std::cos(first) * std::cos(second), -1.0, 1.0));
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
        work += 0.5 * stiffness_[j] * bend * bend;
        if (j == 0)
            continue;
        strain += bend / pi * stiffness_[j];
        if (before_[j].z >= touching)
            continue;
        SpacePoint along = before_[j] - before_[j - 1];
        constexpr double shortest = 0.001;
        if (const double length = along.Length(); length > shortest)
            along = 1 / length * along;
        work += (places[j] - before_[j]).Length() * strain * std::hypot(along.x, along.y) *
                (1 + dot(along, pen_way_) * friction_);
    }
    return work;
}

// Works out now and then where the bending leads, and goes there in even steps: a jump would show in the stroke.
void CSpine::Bend()
{
    if (steps_left_ == 0) {
        steps_left_ = steps_between_bends() + 1;
        PlanBend(steps_left_);
    }
    --steps_left_;
    for (size_t j = 0; j < joints; ++j) {
        angles_[j].first += bend_step_[j].first;
        angles_[j].second += bend_step_[j].second;
    }
}

void CSpine::PlanBend(int steps)
{
    bend_step_ = {};
    std::array<double, 2 * joints> x{};
    for (size_t j = 0; j < joints; ++j) {
        if (in_blade_) {
            x[j] = angles_[j].second;
        } else {
            x[j] = angles_[j].first;
            x[joints + j] = angles_[j].second = std::fmod(angles_[j].second, 2 * pi);
        }
    }
    if (!Solve(std::span(x).first(in_blade_ ? joints : 2 * joints)))
        return;
    const std::array<Angles, joints> solved = AnglesFrom(x);
    const double fastest = pi / 32 * (1 + boost());
    const auto step = [=](double angle, double wanted) {
        const double change = wanted - angle;
        return change * std::max(0.1, 1 - std::abs(change) / fastest) / steps;
    };
    for (size_t j = 0; j < joints; ++j)
        bend_step_[j] = {step(angles_[j].first, solved[j].first), step(angles_[j].second, solved[j].second)};
}

void CSpine::Place(const SpacePoint& pen, const Frame& base, bool bend)
{
    pen_way_ = pen - pen_;
    if (const double way = pen_way_.Length(); way > 0)
        pen_way_ = 1 / way * pen_way_;
    pen_ = pen;
    root_ = mount_.In(base);
    root_.origin = root_.origin + pen;
    before_ = places_;
    places_ = PlacesFor(angles_);
    if (bend) {
        Bend();
        places_ = PlacesFor(angles_);
    }
}

} // namespace bristlon
