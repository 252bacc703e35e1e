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

DeformableTip::DeformableTip(const TipShape& shape, std::span<const BrushBristle> bristles) : shape_(shape)
{
    if (bristles.empty())
        guides_.emplace_back(0, 0, sqrt2 * shape_.radius, pi / 2, shape_.IsBlade(), shape_.material);
    else if (shape_.IsBlade())
        AddBladeGuides();
    else
        AddRoundGuides();
    bristles_.reserve(bristles.size());
    for (const BrushBristle& bristle : bristles)
        bristles_.push_back(BristleFor(bristle));
    tips_.resize(bristles.size());
    Reset();
}

void DeformableTip::AddRoundGuides()
{
    const double reach = sqrt2 * shape_.radius;
    for (size_t i = 0; i + 1 < guide_count; ++i) {
        const double angle = 2 * pi * double(i + 1) / double(guide_count - 1);
        guides_.emplace_back(reach * std::cos(angle), reach * std::sin(angle), reach, (1 - shape_.fan) * pi / 2, false,
                             shape_.material);
    }
    guides_.emplace_back(0, 0, reach, pi / 2, false, shape_.material);
}

void DeformableTip::AddBladeGuides()
{
    const double reach = sqrt2 * shape_.radius;
    for (size_t i = 0; i < guide_count; ++i) {
        const double x = -reach + double(i) * 2 * reach / double(guide_count - 1);
        guides_.emplace_back(x, 0, reach, pi / 2, true, shape_.material);
    }
}

DeformableTip::Bristle DeformableTip::BristleFor(const BrushBristle& bristle) const
{
    const double radius = std::max(shape_.radius, 1e-3);
    double x = bristle.offset_x, y = shape_.roundness * bristle.offset_y;
    if (is_flat_dab(shape_.dab_type))
        y = flattened(x, bristle.offset_y, radius, shape_.roundness);
    if (shape_.IsBlade())
        x += radius; // the edge starts at the pen; the tip is centred on it
    const double outward = std::hypot(x, y) / radius;
    Bristle result = {profile_curve(shape_.profile_kind, shape_.profile, outward), {}};
    if (!shape_.IsBlade()) {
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
    for (CSpine& guide : guides_)
        guide.Rest();
    pose_ = {};
    movement_ = {};
}

void DeformableTip::Step(const Pose& pose, double spread, bool first)
{
    const SpacePoint before = pose_.pen;
    const double share = first ? 1 : limited(variant().boost, 1) * 0.09 + 0.01;
    pose_ = {pose.pen, approached(pose_.bearing, pose.bearing, share), std::lerp(pose_.tilt, pose.tilt, share),
             approached(pose_.rotation, pose.rotation, share)};
    frame_ = pen_frame(pose_.bearing, pose_.tilt, pose_.rotation);
    if (shape_.IsBlade()) { // however long it is, all of its edge lies on the paper
        double highest = -1e9;
        for (CSpine& guide : guides_) {
            guide.Place(pose_.pen, frame_, false);
            highest = std::max(highest, guide.tip().z);
        }
        pose_.pen.z -= highest;
    }
    movement_ = first ? SpacePoint{} : pose_.pen - before;
    for (CSpine& guide : guides_)
        guide.Place(pose_.pen, frame_, true);

    const SpacePoint& middle = guides_[shape_.IsBlade() ? guides_.size() / 2 : guides_.size() - 1].tip();
    const int count = int(bristles_.size());
    constexpr int bristles_worth_a_team = 4000;
#pragma omp parallel for schedule(static) if (count >= bristles_worth_a_team)
    for (int i = 0; i < count; ++i) {
        SpacePoint tip;
        for (size_t k = 0; k < guide_count; ++k)
            tip = tip + bristles_[size_t(i)].guides[k] * guides_[k].tip();
        tip.x = middle.x + spread * (tip.x - middle.x);
        tip.y = middle.y + spread * (tip.y - middle.y);
        tips_[size_t(i)] = tip;
    }
}

SpacePoint DeformableTip::TipOffset() const
{
    SpacePoint sum;
    for (const SpacePoint& tip : tips_)
        sum = sum + tip;
    if (tips_.empty())
        return sum;
    sum = 1 / double(tips_.size()) * sum - pose_.pen;
    return {sum.x, sum.y, 0};
}

} // namespace bristlon
