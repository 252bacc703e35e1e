#include "tavolin/colour/colour_wheel.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/events.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/colour/colour_readout.h"
#include "tavolin/colour/colours_form.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/painting/engine_state.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace
{

constexpr int ring_width = 20, hue_marker_width = 15, point_marker_size = 2;
constexpr uint32_t marker_colour = 0xFF000000, marker_halo = 0xC0FFFFFF;

uint8_t hue_of(uint32_t hls)
{
    return uint8_t(hls >> 24);
}

WheelGeometry geometry_of(int size)
{
    return {double(size), double(theme::scaled(ring_width))};
}

int size_in(const RECT& place)
{
    return std::min(place.right - place.left, place.bottom - place.top);
}

uint32_t premultiplied(uint32_t rgb, double coverage)
{
    const auto part = [&](int shift) { return uint32_t((rgb >> shift & 0xFF) * coverage + 0.5) << shift; };
    return uint32_t(coverage * 255 + 0.5) << 24 | part(16) | part(8) | part(0);
}

// Seen on every colour: dark with a light rim.
void stroke_marker(Graphics& graphics, const Path& path)
{
    const float width = float(theme::scale());
    graphics.StrokePath(path, {marker_halo, 3 * width, true, {}});
    graphics.StrokePath(path, {marker_colour, width, false, {}});
}

// A square with a tick at each side.
Path cross_hair(float x, float y, float size)
{
    Path path;
    path.Rectangle({x - size, y - size, 2 * size, 2 * size});
    for (const auto& [dx, dy] : {std::pair{-size, 0.0f}, {size, 0.0f}, {0.0f, -size}, {0.0f, size}})
        path.MoveTo(x + dx, y + dy).LineTo(x + 3 * dx, y + 3 * dy);
    return path;
}

} // namespace

uint32_t as_grey(uint32_t rgb)
{
    return uint32_t(0.299 * (rgb >> 16 & 0xFF) + 0.587 * (rgb >> 8 & 0xFF) + 0.114 * (rgb & 0xFF)) * 0x010101;
}

bool apply_wheel_color(uint32_t hls)
{
    const PaintColour* const selected = current_colors().selected;
    if (!selected || selected->hls == hls)
        return false;
    set_selected_color_hls(hls);
    return true;
}

void CColorWheelBuddy::Draw(Graphics& graphics, const RECT& place)
{
    const PaintColour* const selected = current_colors().selected;
    const int size = size_in(place);
    if (!selected || size < 1)
        return;
    const bool clones_colour = current_variant().clone_sample;
    const bool stale = wheel.Width() != size || hue_of(selected->hls) != hue_of(wheel_hls) || grey != clones_colour;
    wheel_hls = selected->hls;
    grey = clones_colour;
    if (stale)
        PaintWheel(size);
    graphics.DrawBitmap(wheel, float(place.left), float(place.top));
    if (!grey)
        DrawMarkers(graphics, place);
}

std::wstring CColorWheelBuddy::HelpText() const
{
    const PaintColour* const selected = current_colors().selected;
    if (!selected || !wheel_tells_numbers())
        return {};
    if (current_key_modifiers() & optionKey)
        return hexadecimal_color(selected->rgb);
    const bool tells_hue = color_readout_mode() == ColourReadout::HueSaturationValue;
    constexpr const wchar_t* hue_labels[] = {L"Hue Tooltip", L"Saturation Tooltip", L"Value Tooltip"};
    constexpr const wchar_t* rgb_labels[] = {L"Red Tooltip", L"Green Tooltip", L"Blue Tooltip"};
    const uint32_t word = tells_hue ? selected->hls >> 8 : selected->rgb;
    std::wstring text;
    for (int i = 0; i < 3; ++i)
        text += (i ? L" " : L"") +
                StringTable::Instance().Lookup(L"Color Wheel", (tells_hue ? hue_labels : rgb_labels)[i]) + L' ' +
                std::to_wstring(word >> (16 - 8 * i) & 0xFF);
    return text;
}

void CColorWheelBuddy::PaintWheel(int size)
{
    constexpr uint32_t pure = 0x00FF8000;
    constexpr double grey_opacity = 128 / 255.0;
    const WheelGeometry geometry = geometry_of(size);
    const uint8_t hue = hue_of(wheel_hls);
    wheel = NativeBitmap(size, size);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            const WheelPoint point = {double(x), double(y)};
            uint32_t hls = 0;
            double coverage = 0;
            if (geometry.IsOnRing(point)) {
                hls = uint32_t(geometry.HueAt(point)) << 24 | pure;
                coverage = geometry.RingCoverage(point);
            } else if (geometry.IsInTriangle(point)) {
                hls = geometry.ColourAt(point, hue);
                coverage = geometry.TriangleCoverage(point);
            }
            const uint32_t rgb = smooth_hls_to_rgb(hls);
            wheel.Row(y)[x] =
                grey ? premultiplied(as_grey(rgb), coverage * grey_opacity) : premultiplied(rgb, coverage);
        }
}

void CColorWheelBuddy::DrawMarkers(Graphics& graphics, const RECT& place) const
{
    const WheelGeometry geometry = geometry_of(size_in(place));
    const WheelPoint at = marked_hls == wheel_hls ? marker : geometry.PointOf(wheel_hls);
    graphics.Save();
    graphics.Translate(float(place.left), float(place.top));
    DrawHueMarker(graphics, geometry);
    stroke_marker(graphics, cross_hair(float(at.x), float(at.y), float(theme::scaled(point_marker_size))));
    graphics.Restore();
}

void CColorWheelBuddy::DrawHueMarker(Graphics& graphics, const WheelGeometry& geometry) const
{
    const double inner = geometry.inner_radius + 1, outer = geometry.outer_radius - 1;
    const double width = theme::scaled(hue_marker_width), across = inner + outer;
    const double half = std::acos(std::clamp(1 - width * width / (2 * across * across), -1.0, 1.0)) / 2;
    const double middle = hue_of(wheel_hls) * 2 * std::numbers::pi / 255 + std::numbers::pi / 2;
    const auto degrees = [](double angle) { return float(angle * 180 / std::numbers::pi); };
    const auto circle = [&](double radius) -> FRect {
        return {float(geometry.centre - radius), float(geometry.centre - radius), float(2 * radius), float(2 * radius)};
    };
    stroke_marker(graphics, Path()
                                .Arc(circle(outer), degrees(middle - half), degrees(2 * half))
                                .Arc(circle(inner), degrees(middle + half), degrees(-2 * half))
                                .Close());
}

void CColorWheelBuddy::Click(const EventRecord& event, const RECT& place, const std::function<void()>& redraw)
{
    const PaintColour* const selected = current_colors().selected;
    const WheelGeometry geometry = geometry_of(size_in(place));
    const auto in_wheel = [&](Point point) -> WheelPoint {
        return {double(point.h - place.left), double(point.v - place.top)};
    };
    const bool drags_hue = geometry.IsOnRing(in_wheel(event.where));
    if (!selected || (!drags_hue && !geometry.IsInTriangle(in_wheel(event.where))))
        return;
    const ColourTracking tracking;
    Point mouse = event.where;
    do {
        const WheelPoint point = in_wheel(mouse);
        uint32_t hls = selected->hls;
        if (drags_hue) {
            hls = uint32_t(geometry.HueAt(point)) << 24 | (hls & 0xFFFFFF);
        } else {
            marker = geometry.ClampToTriangle(point);
            marked_hls = hls = geometry.ColourAt(marker, hue_of(hls));
        }
        apply_wheel_color(hls);
        redraw();
    } while (follow_mouse(mouse));
}

bool CColorWheelBuddy::Key(const EventRecord& event, const RECT& place)
{
    const PaintColour* const selected = current_colors().selected;
    const int step = event.modifiers & shiftKey ? 10 : 1;
    int dx = 0, dy = 0;
    switch (event.message & 0xFF) {
    case kLeftArrowCharacter:
        dx = -step;
        break;
    case kRightArrowCharacter:
        dx = step;
        break;
    case kUpArrowCharacter:
        dy = -step;
        break;
    case kDownArrowCharacter:
        dy = step;
        break;
    default:
        return false;
    }
    if (!selected)
        return true;
    const WheelGeometry geometry = geometry_of(size_in(place));
    const WheelPoint from = marked_hls == selected->hls ? marker : geometry.PointOf(selected->hls);
    marker = geometry.ClampToTriangle({from.x + dx, from.y + dy});
    marked_hls = geometry.ColourAt(marker, hue_of(selected->hls));
    apply_wheel_color(marked_hls);
    return true;
}
