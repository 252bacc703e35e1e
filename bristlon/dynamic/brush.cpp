#include "bristlon/dynamic/brush.h"

#include "bristlon/engine/state.h"

#include <numbers>

namespace
{

constexpr float two_pi = 2 * std::numbers::pi_v<float>;

// As the document has it, whichever way its view is turned.
float document_angle(Fixed turns)
{
    const float view = float(bristlon::context.view_rotation()) / 65536;
    float angle = float(turns) / 65536 * two_pi;
    if (view == 0)
        return angle;
    angle -= view;
    if (angle < 0)
        angle += two_pi;
    return angle >= two_pi ? angle - two_pi : angle;
}

} // namespace

float pen_way(const BrushTrackingState& from, const BrushTrackingState& to)
{
    return float(std::hypot(double(to.point->x) - from.point->x, double(to.point->y) - from.point->y) / 65536);
}

PointGeometry point_geometry(const BrushTrackingState& state)
{
    const BrushSavePnt& pen = *state.point;
    const auto fraction = [](Fixed value) { return float(value) / 65536; };
    PointGeometry geometry;
    geometry.x = fraction(pen.x);
    geometry.y = fraction(pen.y);
    geometry.pressure = fraction(pen.pressure);
    geometry.pressure_cubed = geometry.pressure * geometry.pressure * geometry.pressure;
    geometry.bearing = document_angle(pen.bearing);
    geometry.tilt = fraction(pen.tilt) * std::numbers::pi_v<float> / 2;
    geometry.wheel = fraction(pen.wheel);
    geometry.rotation = document_angle(pen.rotation);
    return geometry;
}

void CBrush::BeginStroke(PictureRecord* layer, PictureRecord* document, channel_item* channel)
{
    target = layer;
    source = document;
    node = channel;
    ink_layer = nullptr;
}

uint32_t CBrush::GetColor() const
{
    return shared.color;
}

void CBrush::Update(const TNxRect& dirty, bool final)
{
    if (dirty.Invalid())
        return;
    const Rect rect = {int16_t(dirty.top), int16_t(dirty.left), int16_t(dirty.bottom), int16_t(dirty.right)};
    bristlon::host.stroke_dab_painted(&rect, true, final);
    bristlon::host.mark_target_modified();
}
