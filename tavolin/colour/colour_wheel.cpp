#include "tavolin/colour/colour_wheel.h"

#include "bristlon/host/brush_variant.h"
#include "platform/drawing/theme.h"
#include "platform/toolbox/events.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/colour/colour_readout.h"
#include "tavolin/colour/colours_form.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/colour/wheel_drawing.h"
#include "tavolin/upcalls/brush_feedback.h"
#include "tavolin/upcalls/current_tool.h"

#include <algorithm>

namespace
{

constexpr int ring_width = 20, hue_marker_width = 15, point_marker_size = 2;

WheelGeometry geometry_of(int size)
{
    return {double(size), double(theme::scaled(ring_width))};
}

int size_in(const RECT& place)
{
    return std::min(place.right - place.left, place.bottom - place.top);
}

} // namespace

bool brush_clones_colour()
{
    using enum ToolKind;
    constexpr ToolKind painting[] = {Brush, Cloner, RubberStamp, Eraser, Dodge, Burn};
    return brush_in_hand().clone_sample && std::ranges::find(painting, current_tool_kind()) != std::end(painting);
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
    const bool clones_colour = brush_clones_colour();
    const bool stale =
        m_wheel.Width() != size || hue_of(selected->hls) != hue_of(m_wheel_hls) || m_grey != clones_colour;
    if (m_wheel.Width() != size)
        m_marked_hls = no_colour; // its marker stands where it did in the other size
    m_wheel_hls = selected->hls;
    m_grey = clones_colour;
    const WheelGeometry geometry = geometry_of(size);
    if (stale)
        m_wheel = paint_colour_wheel(geometry, size, hue_of(m_wheel_hls), m_grey);
    graphics.DrawBitmap(m_wheel, float(place.left), float(place.top));
    if (m_grey)
        return;
    graphics.Save();
    graphics.Translate(float(place.left), float(place.top));
    draw_wheel_markers(graphics, geometry, m_wheel_hls,
                       m_marked_hls == m_wheel_hls ? m_marker : geometry.PointOf(m_wheel_hls),
                       {.hue_width = double(theme::scaled(hue_marker_width)),
                        .point_size = float(theme::scaled(point_marker_size)),
                        .line = float(theme::scale())});
    graphics.Restore();
}

std::wstring CColorWheelBuddy::HelpText() const
{
    const PaintColour* const selected = current_colors().selected;
    if (!selected || !wheel_tells_numbers())
        return {};
    if (current_modifiers() & optionKey)
        return hexadecimal_color(selected->chosen);
    const bool tells_hue = color_readout_mode() == ColourReadout::HueSaturationValue;
    constexpr const wchar_t* hue_labels[] = {L"Hue Tooltip", L"Saturation Tooltip", L"Value Tooltip"};
    constexpr const wchar_t* rgb_labels[] = {L"Red Tooltip", L"Green Tooltip", L"Blue Tooltip"};
    const uint32_t word = tells_hue ? selected->hls >> 8 : selected->chosen;
    std::wstring text;
    for (int i = 0; i < 3; ++i)
        text += (i ? L" " : L"") +
                StringTable::Instance().Lookup(L"Color Wheel", (tells_hue ? hue_labels : rgb_labels)[i]) + L' ' +
                std::to_wstring(word >> (16 - 8 * i) & 0xFF);
    return text;
}

void CColorWheelBuddy::Click(const EventRecord& event, const RECT& place, const std::function<void()>& redraw)
{
    const PaintColour* const selected = current_colors().selected;
    const WheelGeometry geometry = geometry_of(size_in(place));
    const auto in_wheel = [&](Point point) -> PlanePoint {
        return {double(point.h - place.left), double(point.v - place.top)};
    };
    const bool drags_hue = geometry.IsOnRing(in_wheel(event.where));
    if (!selected || (!drags_hue && !geometry.IsInTriangle(in_wheel(event.where))))
        return;
    const ColourTracking tracking;
    Point mouse = event.where;
    do {
        const PlanePoint point = in_wheel(mouse);
        uint32_t hls = selected->hls;
        if (drags_hue) {
            hls = uint32_t(geometry.HueAt(point)) << 24 | (hls & 0xFFFFFF);
        } else {
            m_marker = geometry.ClampToTriangle(point);
            m_marked_hls = hls = geometry.ColourAt(m_marker, hue_of(hls));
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
    const PlanePoint from = m_marked_hls == selected->hls ? m_marker : geometry.PointOf(selected->hls);
    m_marker = geometry.ClampToTriangle({from.x + dx, from.y + dy});
    m_marked_hls = geometry.ColourAt(m_marker, hue_of(selected->hls));
    apply_wheel_color(m_marked_hls);
    return true;
}
