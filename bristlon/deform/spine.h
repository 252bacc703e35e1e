#pragma once

#include "bristlon/deform/frame.h"
#include "bristlon/deform/solver.h"

#include <array>

namespace bristlon
{

// What a deformable tip is made of; shares run from 0 to 1.
struct TipMaterial {
    double length = 0; // pixels
    double rigidity = 0;
    double friction = 0;

    friend bool operator==(const TipMaterial&, const TipMaterial&) = default;
};

// A chain of segments that hangs from the pen, bends by its stiffness, stays above the paper and drags along it.
class CSpine : private CSqp
{
public:
    static constexpr int joints = 3;

    // `x`, `y`: where it is fixed in the tip, which reaches `reach` pixels; `lean` is its first angle, a quarter of a
    // turn when it hangs straight. A blade moves in one plane only.
    CSpine(double x, double y, double reach, double lean, bool in_blade, const TipMaterial& material);

    // Follows the pen. Every so often the bending is worked out anew.
    void Place(const SpacePoint& pen, const Frame& base, bool bend);

    const SpacePoint& tip() const { return m_places[joints - 1]; }
    void Rest(); // straightens and forgets where it was

private:
    using Places = std::array<SpacePoint, joints>;
    struct Angles {
        double first = 0, second = 0;
    };

    double Evaluate(std::span<const double> x, std::span<double> constraints) const override;
    Places PlacesFor(const std::array<Angles, joints>& angles) const;
    std::array<Angles, joints> AnglesFrom(std::span<const double> x) const;
    double BendFromRest(const std::array<Angles, joints>& angles, size_t joint) const;
    void Bend();
    void PlanBend(int steps);

    const bool m_in_blade;
    const double m_friction;
    Frame m_mount; // in the tip
    std::array<double, joints> m_lengths{}, m_stiffness{};
    std::array<Angles, joints> m_rest{}, m_angles{};

    Frame m_root; // in the world
    SpacePoint m_pen, m_pen_way;
    Places m_places{}, m_before{};
    std::array<Angles, joints> m_bend_step{};
    int m_steps_left = 0; // until the bending is worked out again
};

} // namespace bristlon
