#include "tavolin/framework/palettes/curved_slider.h"

#include "bristlon/shared/fixed_math.h"
#include "platform/drawing/context.h"
#include "platform/drawing/theme.h"
#include "platform/windows/controls.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "tavolin/framework/core/attribute_numbers.h"
#include "tavolin/framework/core/item_factory.h"
#include "tavolin/framework/drawing/drawing_traits.h"
#include "tavolin/framework/widgets/button.h"
#include "tavolin/framework/widgets/label.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace Framework
{

namespace
{

constexpr double pi = std::numbers::pi;
constexpr uint32_t groove_edge = 0x7F7F7F, groove = 0xBFBFBF, shadow_centre = 0x3F3F3F;

float degrees(double radians)
{
    return float(radians * 180 / pi);
}

FRect square_about(double x, double y, double half)
{
    return {float(x - half), float(y - half), float(2 * half), float(2 * half)};
}

} // namespace

// --- Its layout

void CurvedSlider::LoadAttributes(AttributeMap& attributes)
{
    WindowElement::LoadAttributes(attributes);
    SetAnchor(0);
    SetDock(kDockFill);
    m_disabled_opacity = float(std::clamp(number_or(attributes["disabled-opacity"], 1.0), 0.0, 1.0));
    m_live = attributes["update"] == "live";
    m_least = number_or(attributes["min"], 0.0);
    m_greatest = number_or(attributes["max"], 2.0);
    m_turn = std::clamp(number_or(attributes["angular-pos"], 0.0), -180.0, 180.0);
    m_width = std::clamp(number_or(attributes["angular-width"], 60.0), 10.0, 180.0);
    m_shown = m_least;
    m_image_path = mb_to_w(attributes["image"]);
    for (const char* name : {"format", "min", "max", "step", "precision"})
        m_label_attributes[name] = attributes[name];
    if (m_label_attributes["format"].empty())
        m_label_attributes["format"] = "float";
}

void CurvedSlider::BindDataSource()
{
    MakeChildWindow(L"Static", WS_VISIBLE | SS_NOTIFY);
    ItemFactory& factory = ItemFactory::Instance();
    if (!m_image_path.empty())
        m_image = dynamic_cast<Button*>(
            factory.CreateChild("button", GetParent(), {{"image-button-type", "iconic; no-background; inactive"}}));
    if (m_image) {
        m_image->SetFlowable(false);
        m_image->SetImagePath(m_image_path);
    }
    if (!GetCaption().empty()) {
        m_label_attributes["text-style"] = "h-center; v-center";
        m_label_attributes["flowable"] = "false";
        m_label = dynamic_cast<Label*>(factory.CreateChild("label", GetParent(), m_label_attributes));
    }
    ReapplyBounds();
    WindowElement::BindDataSource();
    ShowValue();
}

CurvedSlider::Arc CurvedSlider::GetArc() const
{
    const Utility::Bounds place = GetBounds();
    const double thumb = place.width / 30.0;
    const double half = m_width / 2 * pi / 180;
    return {.centre = {double(place.width / 2), double(place.height / 2)},
            .thumb = thumb,
            .shadow = 1.4 * thumb,
            .radius = place.width / 2.0 - 1.4 * thumb,
            .first = pi / 2 + half,
            .last = pi / 2 - half};
}

void CurvedSlider::SetBounds(int32_t x, int32_t y, int32_t width, int32_t height)
{
    WindowElement::SetBounds(x, y, width, height);
    if (!GetWindow() || GetBounds().width < 1)
        return;
    ShapeWindow();
    PlaceParts();
    Invalidate();
}

// Only the arc with its round ends: what lies inside it belongs to others.
void CurvedSlider::ShapeWindow()
{
    const Arc arc = GetArc();
    const double room = arc.shadow + 2;
    const float from = -degrees(arc.first), sweep = float(m_width);
    const auto [x, y] = arc.centre;
    Path shape;
    shape.Arc(square_about(x, y, arc.radius + room), from, sweep)
        .Arc(square_about(x, y, std::max(arc.radius - room, 1.0)), from + sweep, -sweep)
        .Close();
    const POINT centre = {int32_t(x), int32_t(y)};
    NativeRegion region = shape.Region(float(m_turn), centre);
    for (const double end : {arc.first, arc.last})
        region.Unite(Path()
                         .Ellipse(square_about(x + arc.radius * std::cos(end), y - arc.radius * std::sin(end), room))
                         .Region(float(m_turn), centre));
    SetWindowRgn(GetWindow(), new NativeRegion(std::move(region)), true);
}

// Left and right of the middle of a flat arc, above and below that of a steep one.
void CurvedSlider::PlaceParts()
{
    const Arc arc = GetArc();
    const double a = arc.thumb;
    const PlanePoint anchor =
        Turned({arc.centre.x, arc.centre.y - arc.radius + 2 * arc.shadow + 1.5 * a}, arc.centre, m_turn);
    const bool flat = std::abs(m_turn) <= 45 || std::abs(m_turn) >= 135;
    const double image = 3 * a, label_width = 4.5 * a, label_height = 1.875 * a;
    const Utility::Bounds self = GetBounds();
    const auto put = [&](Object* part, double x, double y, double width, double height) {
        if (part)
            part->SetRect({self.x + int32_t(x), self.y + int32_t(y), int32_t(width), int32_t(height)});
    };
    put(m_image, anchor.x - (flat ? image + 1 : image / 2), anchor.y - (flat ? image / 2 : image + 1), image, image);
    put(m_label, anchor.x + (flat ? 1 : -label_width / 2), anchor.y + (flat ? -label_height / 2 : 1), label_width,
        label_height);
    if (m_image)
        m_image->RescaleImages(int(image), true);
    if (m_label)
        m_label->SetFontSize(float(0.8 * label_height));
}

void CurvedSlider::ShowEnabled(bool enabled)
{
    WindowElement::ShowEnabled(enabled);
    for (Object* part : {static_cast<Object*>(m_image), static_cast<Object*>(m_label)})
        if (part && enabled)
            part->Enable();
        else if (part)
            part->Disable();
    Invalidate();
}

// --- Its value

double CurvedSlider::Mirrored(double value) const
{
    return m_turn > 0 ? m_least + m_greatest - value : value;
}

void CurvedSlider::OnDataChanged(DataBinding::IDataSource* source)
{
    if (const auto* const value = dynamic_cast<DataBinding::TypedDataSource<int32_t>*>(source)) {
        m_shown = std::clamp(value->GetValue() / 65536.0, std::min(m_least, m_greatest), std::max(m_least, m_greatest));
        ShowValue();
    }
}

void CurvedSlider::ShowValue()
{
    m_label_value.SetValue(nearest_fixed(m_shown));
    if (m_label)
        m_label->SetCaption(m_label->Format(m_label_value));
    Invalidate();
}

PlanePoint CurvedSlider::Turned(PlanePoint place, PlanePoint about, double turn)
{
    const double angle = turn * pi / 180, dx = place.x - about.x, dy = place.y - about.y;
    return {about.x + dx * std::cos(angle) - dy * std::sin(angle),
            about.y + dx * std::sin(angle) + dy * std::cos(angle)};
}

double CurvedSlider::AngleOf(double value, const Arc& arc) const
{
    const double range = m_greatest - m_least;
    return arc.first + (arc.last - arc.first) * (range == 0 ? 0 : (Mirrored(value) - m_least) / range);
}

bool CurvedSlider::IsOnArc(PlanePoint place) const
{
    const Arc arc = GetArc();
    const double dx = place.x - arc.centre.x, dy = arc.centre.y - place.y;
    const double distance = std::hypot(dx, dy), angle = std::atan2(dy, dx), over = std::atan2(arc.thumb, arc.radius);
    return std::abs(distance - arc.radius) < arc.thumb && angle >= arc.last - over && angle <= arc.first + over;
}

// By its place along the chord.
void CurvedSlider::MoveTo(PlanePoint place)
{
    const Arc arc = GetArc();
    const double half_chord = arc.radius * std::cos(arc.last);
    const double share = std::clamp((place.x - (arc.centre.x - half_chord)) / (2 * half_chord), 0.0, 1.0);
    m_shown = Mirrored(m_least + share * (m_greatest - m_least));
    ShowValue();
    if (m_live)
        Store();
}

void CurvedSlider::Store()
{
    if (auto* const value = dynamic_cast<DataBinding::TypedDataSource<int32_t>*>(GetSource()))
        value->SetValue(m_label_value.GetValue());
}

bool CurvedSlider::HandleMessage(HWND window, UINT message, WPARAM, LPARAM l, LRESULT& result)
{
    const POINT point = message_point(l);
    const PlanePoint place = Turned({double(point.x), double(point.y)}, GetArc().centre, -m_turn);
    result = 0;
    switch (message) {
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
        if (!IsEnabled() || !IsOnArc(place))
            return true;
        SetCapture(window);
        m_dragging = true;
        MoveTo(place);
        return true;
    case WM_MOUSEMOVE:
        if (m_dragging)
            MoveTo(place);
        return true;
    case WM_LBUTTONUP:
        if (m_dragging) {
            MoveTo(place);
            ReleaseCapture(); // ends the drag
        }
        return true;
    case WM_CAPTURECHANGED:
        if (std::exchange(m_dragging, false))
            Store();
        return false;
    default:
        return PaintOnDemand(window, message, result);
    }
}

// --- Its look

void CurvedSlider::Paint(Graphics& graphics)
{
    const Arc arc = GetArc();
    const Utility::Bounds area = GetClientRect();
    const auto opaque = uint32_t(255 * (IsEnabled() ? 1 : m_disabled_opacity)) << 24;
    const uint32_t ground =
        Utility::color_of(GetDrawingTraits(), Utility::ColorKey::Background, Utility::Color::FromArgb(theme::face))
            .ToOpaque();
    graphics.FillRect({0, 0, area.width, area.height}, ground);
    graphics.Save();
    graphics.Translate(float(arc.centre.x), float(arc.centre.y));
    graphics.Rotate(float(m_turn));
    const Path line = Path().Arc(square_about(0, 0, arc.radius), -degrees(arc.first), float(m_width));
    const std::pair<uint32_t, double> pens[] = {
        {opaque | groove_edge, arc.thumb}, {ground, 0.6 * arc.thumb}, {opaque | groove, 0.4 * arc.thumb}};
    for (const auto& [colour, width] : pens)
        graphics.StrokePath(line, {.colour = colour, .width = float(width), .round = true, .dashes = {}});
    graphics.Restore();

    // Light falls from above, however the arc is turned.
    const double angle = AngleOf(m_shown, arc);
    const PlanePoint thumb = Turned(
        {arc.centre.x + arc.radius * std::cos(angle), arc.centre.y - arc.radius * std::sin(angle)}, arc.centre, m_turn);
    const FRect shadow = square_about(thumb.x, thumb.y + (arc.shadow - arc.thumb) * 0.4, arc.shadow);
    const FRect body = square_about(thumb.x, thumb.y, arc.thumb);
    graphics.FillPath(Path().Ellipse(shadow), Fill::Radial(shadow, opaque | shadow_centre, shadow_centre));
    graphics.FillPath(Path().Ellipse(body), ground);
    graphics.FillPath(Path().Ellipse(body), Fill::Radial(body, opaque | 0xFFFFFF, opaque | groove_edge));
}

} // namespace Framework
