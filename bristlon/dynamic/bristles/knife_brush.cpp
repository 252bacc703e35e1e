#include "bristlon/dynamic/bristles/knife_brush.h"

#include "bristlon/engine/state.h"

#include <cmath>
#include <numbers>

using namespace bristlon;

void CKnifeBrush::Rebuild()
{
    constexpr double most_bristles = 32767;
    constexpr float usual_spacing = 0.1f;
    const BrushVariant& brush = variant();
    m_spacing = brush.feature_size > 0 ? brush.feature_size : usual_spacing;
    const double length = std::isfinite(brush.radius) ? std::max(2.0 * brush.radius, 0.0) : 0;
    double count = std::max(std::trunc(length / m_spacing), 1.0);
    if (count > most_bristles) {
        count = most_bristles;
        m_spacing = float(length / count);
    }
    m_bristles = loose_bristles(shared, size_t(count));
    for (size_t i = 0; i < m_bristles.size(); ++i)
        m_bristles[i].offset_x = -float(i) * m_spacing;
}

void CKnifeBrush::PreparePoints(const BrushTrackingState*, const BrushTrackingState* current, bool)
{
    constexpr float pi = std::numbers::pi_v<float>;
    const ExpressionSource source = variant().angle_animator;
    float angle = 0;
    if (source != ExpressionSource::None)
        angle = TurnAt(*current) * 2 * pi;
    if (source == ExpressionSource::Rotation || source == ExpressionSource::Angle)
        angle -= pi / 2;

    const PointGeometry pen = point_geometry(*current);
    const float step_x = -m_spacing * std::cos(angle), step_y = m_spacing * std::sin(angle);
    for (size_t i = 0; i < m_bristles.size(); ++i) {
        BrushBristle& bristle = m_bristles[i];
        bristle.x = pen.x + float(i) * step_x;
        bristle.y = pen.y + float(i) * step_y;
    }
}

void CKnifeBrush::FirstDab(const BrushTrackingState*, const BrushTrackingState* current)
{
    if (IsLiquidInkType())
        return StartInk(*current);
    for (BrushBristle& bristle : m_bristles)
        LoadFromCanvas(bristle);
}
