#include "tavolin/framework/palettes/color_wheel.h"

#include "platform/drawing/context.h"
#include "platform/drawing/theme.h"
#include "platform/windows/controls.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "tavolin/colour/wheel_drawing.h"
#include "tavolin/framework/core/attribute_numbers.h"
#include "tavolin/framework/drawing/drawing_traits.h"

#include <algorithm>
#include <utility>

namespace Framework
{

namespace
{

constexpr uint32_t swatch_rim = 0xFF404040;

// Beside the triangle, in the hole of the ring.
FRect swatch_place(const WheelGeometry& geometry)
{
    const double hole = geometry.left - (geometry.outer_radius - geometry.inner_radius);
    const double side = 0.75 * hole;
    return {float(hole / 2 + (geometry.outer_radius - geometry.inner_radius) - side / 2 + 1),
            float(geometry.centre - side / 2), float(side), float(side)};
}

} // namespace

void ColorWheel::LoadAttributes(AttributeMap& attributes)
{
    WindowElement::LoadAttributes(attributes);
    SetAnchor(0);
    SetDock(kDockFill);
    const std::pair<const char*, double*> numbers[] = {{"thickness", &m_thickness},
                                                       {"alpha-width", &m_soft_edge},
                                                       {"angle-width", &m_hue_marker},
                                                       {"crosshair-radius", &m_point_marker},
                                                       {"pen-width", &m_pen_width}};
    for (const auto& [name, number] : numbers)
        read_number(attributes[name], *number);
    for (const auto& [name, shift] : {std::pair("pen-red", 16), {"pen-green", 8}, {"pen-blue", 0}}) {
        int part = 0;
        read_number(attributes[name], part);
        m_pen_colour |= uint32_t(part & 0xFF) << shift;
    }
}

int32_t ColorWheel::GetNormalWidth()
{
    return theme::scaled(100);
}

void ColorWheel::BindDataSource()
{
    MakeChildWindow(L"Static", WS_VISIBLE | SS_NOTIFY);
    ShapeWindow();
    WindowElement::BindDataSource();
}

void ColorWheel::OnDataChanged(DataBinding::IDataSource* source)
{
    if (const auto* const colour = dynamic_cast<DataBinding::TypedDataSource<uint32_t>*>(source)) {
        m_hls = colour->GetValue();
        Invalidate();
    }
}

// --- Its place is that of its parent

void ColorWheel::SetBounds(int32_t x, int32_t y, int32_t width, int32_t height)
{
    WindowElement::SetBounds(x, y, width, height);
    if (GetSide() != m_shaped_side)
        ShapeWindow();
}

int32_t ColorWheel::GetSide()
{
    const Utility::Bounds area = GetClientRect();
    return std::min(area.width, area.height);
}

WheelGeometry ColorWheel::GetGeometry()
{
    WheelGeometry geometry(GetSide(), m_thickness * theme::scale());
    geometry.soft_edge = std::max(m_soft_edge * theme::scale(), 1.0);
    return geometry;
}

// What lies around and inside belongs to what is below.
void ColorWheel::ShapeWindow()
{
    if (!GetWindow() || GetSide() < 1)
        return;
    m_shaped_side = GetSide();
    const WheelGeometry geometry = GetGeometry();
    const auto circle = [&](double radius) {
        const auto corner = float(geometry.centre - radius), side = float(2 * radius);
        return Path().Ellipse({corner, corner, side, side}).Region();
    };
    NativeRegion shape = circle(geometry.centre);
    shape.Subtract(circle(std::max(geometry.inner_radius - 1, 0.0)));
    const double marker = 3 * m_point_marker * theme::scale(); // it reaches over the triangle's edges
    shape.Unite(Path()
                    .MoveTo(float(geometry.left - marker), float(geometry.top - 2 * marker))
                    .LineTo(float(geometry.right + 2 * marker), float(geometry.centre))
                    .LineTo(float(geometry.left - marker), float(geometry.bottom + 2 * marker))
                    .Close()
                    .Region());
    const auto rim = float(theme::scaled(2));
    const FRect swatch = swatch_place(geometry);
    shape.Unite(
        Path().Ellipse({swatch.x - rim, swatch.y - rim, swatch.width + 2 * rim, swatch.height + 2 * rim}).Region());
    SetWindowRgn(GetWindow(), new NativeRegion(std::move(shape)), true);
}

// --- The pointer

void ColorWheel::OnMouseEnter()
{
    WindowElement::OnMouseEnter();
    Invalidate();
}

void ColorWheel::OnMouseLeave()
{
    WindowElement::OnMouseLeave();
    Invalidate();
}

void ColorWheel::ShowEnabled(bool enabled)
{
    constexpr float faint = 0.375f;
    WindowElement::ShowEnabled(enabled);
    if (GetParent())
        GetParent()->SetOpacity(enabled ? 1 : faint);
    Invalidate();
}

void ColorWheel::Store(uint32_t hls)
{
    if (auto* const colour = dynamic_cast<DataBinding::TypedDataSource<uint32_t>*>(GetSource())) {
        colour->SetValue(hls);
    } else {
        m_hls = hls;
        Invalidate();
    }
}

bool ColorWheel::Press(PlanePoint point)
{
    const WheelGeometry geometry = GetGeometry();
    m_drag.reset();
    if (geometry.IsOnRing(point))
        m_drag = Drag::Hue;
    else if (geometry.IsInTriangle(point))
        m_drag = Drag::Triangle;
    if (m_drag)
        Follow(point);
    return m_drag.has_value();
}

void ColorWheel::Follow(PlanePoint point)
{
    const WheelGeometry geometry = GetGeometry();
    if (m_drag == Drag::Hue)
        Store(uint32_t(geometry.HueAt(point)) << 24 | (m_hls & 0xFFFF00));
    else if (m_drag == Drag::Triangle)
        Store(geometry.ColourAt(geometry.ClampToTriangle(point), hue_of(m_hls)));
}

bool ColorWheel::HandleMessage(HWND window, UINT message, WPARAM, LPARAM l, LRESULT& result)
{
    const POINT place = message_point(l);
    const double offset = m_point_marker * theme::scale(); // the marker's corner leads
    const PlanePoint point = {place.x - offset, place.y - offset};
    result = 0;
    switch (message) {
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
    case WM_RBUTTONDOWN:
        if (!IsEnabled() || !Press(point))
            return false;
        SetCapture(window);
        return true;
    case WM_MOUSEMOVE:
        Follow(point);
        return m_drag.has_value();
    case WM_LBUTTONUP:
    case WM_RBUTTONUP:
        if (!std::exchange(m_drag, {}))
            return false;
        ReleaseCapture();
        return true;
    case WM_CAPTURECHANGED:
        m_drag.reset();
        return false;
    default:
        return PaintOnDemand(window, message, result);
    }
}

// --- Its look

void ColorWheel::DrawSwatch(Graphics& graphics, const WheelGeometry& geometry, bool grey)
{
    const uint32_t rgb = grey ? (m_hls >> 8 & 0xFF) * 0x010101 : smooth_hls_to_rgb(m_hls);
    const Path circle = Path().Ellipse(swatch_place(geometry));
    graphics.FillPath(circle, 0xFF000000 | rgb);
    graphics.StrokePath(circle, {.colour = swatch_rim, .width = float(theme::scaled(2)), .dashes = {}});
}

void ColorWheel::Paint(Graphics& graphics)
{
    const int32_t side = GetSide();
    if (side < 1)
        return;
    const WheelGeometry geometry = GetGeometry();
    const bool grey = !IsEnabled() && !IsHovered();
    if (m_wheel.Width() != side || m_wheel_hue != hue_of(m_hls) || m_wheel_grey != grey) {
        m_wheel_hue = hue_of(m_hls);
        m_wheel_grey = grey;
        m_wheel = paint_colour_wheel(geometry, side, m_wheel_hue, grey);
    }
    const Utility::Color ground =
        Utility::color_of(GetDrawingTraits(), Utility::ColorKey::Background, Utility::Color::FromArgb(theme::face));
    graphics.FillRect({0, 0, side, side}, ground.ToOpaque());
    graphics.DrawBitmap(m_wheel, 0, 0);
    DrawSwatch(graphics, geometry, grey);
    draw_wheel_markers(graphics, geometry, m_hls, geometry.ClampToTriangle(geometry.PointOf(m_hls)),
                       {.hue_width = m_hue_marker * theme::scale(),
                        .point_size = float(m_point_marker * theme::scale()),
                        .line = float(m_pen_width * theme::scale()),
                        .colour = m_pen_colour});
}

} // namespace Framework
