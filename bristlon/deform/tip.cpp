#include "bristlon/deform/tip.h"

#include "bristlon/dynamic/bristles/bristle_set.h"
#include "bristlon/engine/state.h"
#include "bristlon/host/brush_kinds.h"
#include "bristlon/shared/profile_curve.h"

#include <algorithm>
#include <numbers>

namespace bristlon
{

namespace
{

using std::numbers::pi;
using std::numbers::sqrt2;

// Turns approach each other by the shorter way around.
double approached(double turns, double wanted, double share)
{
    double way = wanted - turns;
    way -= std::round(way);
    const double reached = turns + way * share;
    return reached - std::floor(reached);
}

// A flat tip is a band whose two ends are rounded.
double flattened(double x, double y, double radius, double roundness)
{
    constexpr double half_height = 0.3, widest = 0.999;
    const double from_middle = std::min(std::abs(x) / radius, widest);
    const double scale = half_height / std::sqrt(1 - from_middle * from_middle);
    const double end = half_height * roundness, into_end = end > 0 ? (from_middle - (1 - end)) / end : 0;
    if (into_end <= 0)
        return scale * y;
    return (std::sqrt(std::max(1 - into_end * into_end, 0.0)) * roundness + 1 - roundness) * scale * y;
}

} // namespace

DeformableTip::DeformableTip(const TipShape& shape, std::span<const BrushBristle> bristles) : m_shape(shape)
{
    if (bristles.empty())
        m_guides.emplace_back(0, 0, sqrt2 * m_shape.radius, pi / 2, m_shape.IsBlade(), m_shape.material);
    else if (m_shape.IsBlade())
        AddBladeGuides();
    else
        AddRoundGuides();
    m_bristles.reserve(bristles.size());
    for (const BrushBristle& bristle : bristles)
        m_bristles.push_back(BristleFor(bristle));
    m_tips.resize(bristles.size());
    Reset();
}

void DeformableTip::AddRoundGuides()
{
    const double reach = sqrt2 * m_shape.radius;
    for (size_t i = 0; i + 1 < guide_count; ++i) {
        const double angle = 2 * pi * double(i + 1) / double(guide_count - 1);
        m_guides.emplace_back(reach * std::cos(angle), reach * std::sin(angle), reach, (1 - m_shape.fan) * pi / 2,
                              false, m_shape.material);
    }
    m_guides.emplace_back(0, 0, reach, pi / 2, false, m_shape.material);
}

void DeformableTip::AddBladeGuides()
{
    const double reach = sqrt2 * m_shape.radius;
    for (size_t i = 0; i < guide_count; ++i) {
        const double x = -reach + double(i) * 2 * reach / double(guide_count - 1);
        m_guides.emplace_back(x, 0, reach, pi / 2, true, m_shape.material);
    }
}

DeformableTip::Bristle DeformableTip::BristleFor(const BrushBristle& bristle) const
{
    const double radius = std::max(m_shape.radius, 1e-3);
    double x = bristle.offset_x, y = m_shape.roundness * bristle.offset_y;
    if (is_flat_dab(m_shape.dab_type))
        y = flattened(x, bristle.offset_y, radius, m_shape.roundness);
    if (m_shape.IsBlade())
        x += radius; // the edge starts at the pen; the tip is centred on it
    const double outward = std::hypot(x, y) / radius;
    Bristle result = {profile_curve(m_shape.profile_kind, m_shape.profile, outward), {}};
    if (!m_shape.IsBlade()) {
        result.guides = guide_weights(x / radius, y / radius);
        return result;
    }
    // Between the two guides beside it.
    const double place = std::clamp((x / (sqrt2 * radius) + 1) / 2, 0.0, 1.0) * double(guide_count - 1);
    const size_t left = std::min(size_t(place), guide_count - 2);
    result.guides[left + 1] = place - double(left);
    result.guides[left] = 1 - result.guides[left + 1];
    return result;
}

void DeformableTip::Reset()
{
    for (CSpine& guide : m_guides)
        guide.Rest();
    m_pose = {};
    m_movement = {};
}

void DeformableTip::Step(const Pose& pose, double spread, bool first)
{
    const SpacePoint before = m_pose.pen;
    const double share = first ? 1 : limited(variant().boost, 1) * 0.09 + 0.01;
    m_pose = {pose.pen, approached(m_pose.bearing, pose.bearing, share), std::lerp(m_pose.tilt, pose.tilt, share),
              approached(m_pose.rotation, pose.rotation, share)};
    m_frame = pen_frame(m_pose.bearing, m_pose.tilt, m_pose.rotation);
    if (m_shape.IsBlade()) { // however long it is, all of its edge lies on the paper
        double highest = -1e9;
        for (CSpine& guide : m_guides) {
            guide.Place(m_pose.pen, m_frame, false);
            highest = std::max(highest, guide.tip().z);
        }
        m_pose.pen.z -= highest;
    }
    m_movement = first ? SpacePoint{} : m_pose.pen - before;
    for (CSpine& guide : m_guides)
        guide.Place(m_pose.pen, m_frame, true);

    const SpacePoint& middle = m_guides[m_shape.IsBlade() ? m_guides.size() / 2 : m_guides.size() - 1].tip();
    const int count = int(m_bristles.size());
    constexpr int bristles_worth_a_team = 4000;
#pragma omp parallel for schedule(static) if (count >= bristles_worth_a_team)
    for (int i = 0; i < count; ++i) {
        SpacePoint tip;
        for (size_t k = 0; k < guide_count; ++k)
            tip = tip + m_bristles[size_t(i)].guides[k] * m_guides[k].tip();
        tip.x = middle.x + spread * (tip.x - middle.x);
        tip.y = middle.y + spread * (tip.y - middle.y);
        m_tips[size_t(i)] = tip;
    }
}

SpacePoint DeformableTip::TipOffset() const
{
    SpacePoint sum;
    for (const SpacePoint& tip : m_tips)
        sum = sum + tip;
    if (m_tips.empty())
        return sum;
    sum = 1 / double(m_tips.size()) * sum - m_pose.pen;
    return {sum.x, sum.y, 0};
}

} // namespace bristlon
