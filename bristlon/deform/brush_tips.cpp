#include "bristlon/deform/brush_tips.h"

#include "bristlon/dynamic/bristles/bristle_set.h"
#include "bristlon/dynamic/brush.h"
#include "bristlon/dynamic/step_expression.h"
#include "bristlon/engine/state.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/store/well.h"

#include <algorithm>
#include <numbers>

namespace bristlon
{

namespace
{

TipShape shape_of_variant()
{
    const BrushVariant& brush = variant();
    const auto finite = [](float value) { return std::isfinite(value) ? std::clamp(double(value), 0.0, 1e4) : 0.0; };
    return {.dab_type = brush.dab_type,
            .profile_kind = unsigned(brush.oil_profile),
            .radius = finite(brush.radius),
            .fan = finite(brush.dm_fanness) * 0.35 + 0.1,
            .roundness = finite(brush.dm_roundness) * 0.9 + 0.1,
            .profile = finite(brush.dm_profile),
            .material = {.length = finite(brush.radius) * finite(brush.dm_length),
                         .rigidity = std::min(finite(brush.dm_rigidity), 1.0),
                         .friction = std::min(finite(brush.dm_friction), 1.0)}};
}

// Keeps a tip that still fits.
void renew(std::unique_ptr<DeformableTip>& tip, std::span<const BrushBristle> bristles)
{
    if (!use_deformable_brush()) {
        tip.reset();
        return;
    }
    const TipShape shape = shape_of_variant();
    if (!tip || tip->shape() != shape || tip->bristle_count() != bristles.size())
        tip = std::make_unique<DeformableTip>(shape, bristles);
    tip->Reset();
}

// A light touch holds the pen higher than the tip is long.
double pen_height(const TipShape& shape, double pressure)
{
    if (shape.IsBlade())
        return 0; // the tip finds the paper by itself
    const double lowest = variant().dm_height_min * 0.65 + 0.35;
    return ((1 - pressure) * (1.1 - lowest) + lowest) * shape.material.length;
}

double fraction(Fixed value)
{
    return value / 65536.0;
}

// Where the pen leans in the document, whichever way its view is turned.
double bearing_of(BrushSavePnt& point)
{
    return point_geometry({&point, 0, 0, 0}).bearing / (2 * std::numbers::pi);
}

} // namespace

void BitmapTip::Begin()
{
    renew(m_tip, {});
}

void BitmapTip::Follow(BrushSavePnt& point, bool first)
{
    const SpacePoint pen = {fraction(point.x), -fraction(point.y),
                            pen_height(m_tip->shape(), fraction(point.pressure))};
    m_tip->Step({pen, bearing_of(point), fraction(point.tilt), fraction(point.rotation)}, 1, first);
    point.x = to_fixed(m_tip->GuideTip().x);
    point.y = to_fixed(-m_tip->GuideTip().y);
}

void BristleTip::Begin(std::vector<BrushBristle>& bristles, const BrushTrackingState& first)
{
    constexpr double slowest = 50, fastest = 10;
    renew(m_tip, bristles);
    m_step = 0;
    m_splay = 0;
    m_offset = {};
    if (!m_tip) {
        for (BrushBristle& bristle : bristles)
            bristle.tip_factor = 1;
        return;
    }
    constexpr int usual_points = 4, most_points = 31; // for each sample of the pen, with those put between samples
    const int points = std::clamp(1 + variant().ncubicintermediates, 1, most_points);
    m_ramp_steps = std::max(int(std::lerp(slowest, fastest, limited(variant().boost, 1))) * points / usual_points, 1);
    BrushSavePnt upright = *first.point;
    upright.tilt = 0;
    Deform(bristles, {&upright, first.distance, first.step_x, first.step_y}, true);
    m_splay = 0;
}

BristleTip::Paint BristleTip::Step(std::vector<BrushBristle>& bristles, const BrushTrackingState& current)
{
    Deform(bristles, current, false);
    const int step = m_step++;
    return step == 0 ? Paint::Nothing : step == 1 ? Paint::FirstDab : Paint::Segment;
}

void BristleTip::Press(std::vector<BrushBristle>& bristles, const BrushTrackingState& at)
{
    m_step = m_ramp_steps;
    Deform(bristles, at, false);
    constexpr float dot = 1; // pixels that a bristle marks which only comes down
    for (BrushBristle& bristle : bristles)
        if (std::abs(bristle.x - bristle.prev_x) < dot && std::abs(bristle.y - bristle.prev_y) < dot)
            bristle.prev_x = bristle.x - dot;
}

// Dragging against the bristles spreads them, dragging along closes them again.
void BristleTip::Splay(double ramp)
{
    const SpacePoint& way = m_tip->movement();
    const double change = 0.005 * std::hypot(way.x, way.y) * ramp;
    const TipMaterial& material = m_tip->shape().material;
    if (dot(way, m_tip->frame().z) >= 0)
        m_splay = std::max(m_splay - change, 0.0);
    else
        m_splay = std::min(m_splay + change, (1 - material.rigidity) * material.friction);
}

void BristleTip::Deform(std::vector<BrushBristle>& bristles, const BrushTrackingState& at, bool first)
{
    constexpr double eighth_turn = 0.125;
    BrushSavePnt& point = *at.point;
    const double along_ramp = m_step < m_ramp_steps ? double(m_step) / m_ramp_steps : 1, ramp = along_ramp * along_ramp;
    const double pressure = fraction(point.pressure) * ramp;
    const double smallest = variant().min_radius_fraction;
    const double spread = smallest + (1 - smallest) * expression_value(size_expression(), at);
    const SpacePoint pen = {fraction(point.x) - m_offset.x, -fraction(point.y) - m_offset.y,
                            pen_height(m_tip->shape(), pressure)};
    m_tip->Step({pen, bearing_of(point), fraction(point.tilt), fraction(point.rotation) + eighth_turn}, spread, first);
    Splay(ramp);

    const double length = m_tip->shape().material.length, contact = length / 4;
    const double apart = m_splay < 0.5 ? 2 * m_splay * m_splay : 1 - 2 * (1 - m_splay) * (1 - m_splay);
    const double press = pressure < 0.75 ? pressure / 3 + 0.5 : pressure;
    for (size_t i = 0; i < bristles.size(); ++i) {
        const SpacePoint& tip = m_tip->BristleTip(i);
        const double height = std::max(0.0, tip.z + length * (1 - m_tip->BristleWeight(i)) * (1 - 0.8 * press));
        bristles[i].x = float(tip.x + apart * (tip.x - m_tip->pen().x));
        bristles[i].y = float(-(tip.y + apart * (tip.y - m_tip->pen().y)));
        bristles[i].tip_factor = height < contact ? float(pressure * (contact - height) / contact) : 0;
    }
    m_offset = m_tip->TipOffset();
    host.update_brush_ghost(0, 0, 0, 0, 0, 0);
}

} // namespace bristlon
