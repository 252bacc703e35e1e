#pragma once

#include "bristlon/deform/spine.h"
#include "bristlon/host/brush_kinds.h"
#include "bristlon/host/variant_enumerations.h"

#include <span>
#include <vector>

namespace bristlon
{

struct BrushBristle;

// Everything that the shape of a tip depends on.
struct TipShape {
    DabType dab_type{};
    unsigned profile_kind = 0;
    double radius = 0;
    double fan = 0, roundness = 0, profile = 0;
    TipMaterial material;

    bool IsBlade() const { return is_knife_dab(dab_type); }
    friend bool operator==(const TipShape&, const TipShape&) = default;
};

// The tip of a brush as a thing that bends: a few guiding spines, and every bristle between them.
class DeformableTip
{
public:
    // Without bristles, a single spine.
    DeformableTip(const TipShape& shape, std::span<const BrushBristle> bristles);

    const TipShape& shape() const { return m_shape; }
    size_t bristle_count() const { return m_bristles.size(); }

    struct Pose { // of the pen; bearing and rotation in turns, tilt from 0 to 1
        SpacePoint pen;
        double bearing = 0, tilt = 0, rotation = 0;
    };

    void Reset(); // before a stroke
    // The pen moves. The first time it turns at once, later it lags behind. `spread` below 1 draws the bristles
    // together.
    void Step(const Pose& pose, double spread, bool first);

    const SpacePoint& pen() const { return m_pose.pen; }
    const SpacePoint& movement() const { return m_movement; }
    const Frame& frame() const { return m_frame; }
    const SpacePoint& GuideTip() const { return m_guides.back().tip(); } // the middle one
    const SpacePoint& BristleTip(size_t bristle) const { return m_tips[bristle]; }
    double BristleWeight(size_t bristle) const { return m_bristles[bristle].weight; }
    SpacePoint TipOffset() const; // of the bristles' mean from the pen

private:
    static constexpr size_t guide_count = 5;
    using Weights = std::array<double, guide_count>;
    struct Bristle {
        double weight; // its length
        Weights guides;
    };

    void AddRoundGuides();
    void AddBladeGuides();
    Bristle BristleFor(const BrushBristle& bristle) const;

    const TipShape m_shape;
    std::vector<CSpine> m_guides;
    std::vector<Bristle> m_bristles;
    std::vector<SpacePoint> m_tips;
    Pose m_pose;
    SpacePoint m_movement;
    Frame m_frame;
};

// How much each guide of a round tip moves a bristle: four stand at the corners of the square from -1 to 1, the last in
// its middle.
std::array<double, 5> guide_weights(double x, double y);

} // namespace bristlon
