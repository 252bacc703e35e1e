#include "bristlon/engine/hose.h"

#include "bristlon/engine/expressions.h"
#include "bristlon/shared/fixed_math.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace bristlon
{

namespace
{

constexpr double whole_turn = 2 * std::numbers::pi;

double turns(double radians)
{
    return radians / whole_turn;
}

} // namespace

Fixed hose_dab_size(Fixed fraction)
{
    const double least = variant().min_radius_fraction;
    return to_fixed((least + (1 - least) * fraction / 65536) * variant().radius);
}

Fixed hose_scale(const StructuredCloneParams& hose, Fixed fraction)
{
    const int side = (hose.height + hose.width) / 2;
    return side < 1 ? fixed_one : to_fixed(hose_dab_size(fraction) / 65536.0 * 2 / side);
}

uint16_t hose_angle(Fixed fraction)
{
    const BrushVariant& brush = variant();
    const double view = turns(context.view_rotation() / 65536.0);
    if (brush.angle_animator == ExpressionSource::None && brush.base_angle == 0)
        return uint16_t(to_fixed(-view));
    constexpr double finest_step = 0.001;
    double angle = fraction / 65536.0 * turns(brush.delta_angle);
    if (brush.min_angle > finest_step) {
        const double step = turns(brush.min_angle);
        angle = std::round(angle / step) * step;
    }
    angle += turns(brush.base_angle) - view;
    return uint16_t(to_fixed(angle - std::floor(angle)));
}

void lay_hose_dab(const BrushTrackingState& state, const Fixed* position, const StructuredCloneParams& hose)
{
    HoseChoice choice;
    for (int rank = 0; rank < 3; ++rank) {
        const Expression index = rank_expression(rank);
        choice.ranks[rank] = index.source == ExpressionSource::Sequential
                                 ? next_in_rank
                                 : std::min(eval_expression(index, state), 0xFFFF);
    }
    choice.angle = hose_angle(eval_expression(angle_expression(AngleKind::FullTurn), state));
    choice.scale = hose_scale(hose, eval_expression(size_expression(), state));
    lay_hose_copies(position, choice, hose,
                    [](const Rect& covered) { host.stroke_dab_painted(&covered, true, false); });
}

} // namespace bristlon
