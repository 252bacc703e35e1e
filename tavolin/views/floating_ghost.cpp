#include "tavolin/views/floating_ghost.h"

#include "bristlon/host/brush_kinds.h"
#include "bristlon/host/stroke.h"
#include "platform/toolbox/windows.h"
#include "platform/windows/window.h"
#include "tavolin/base/windows/program_windows.h"
#include "tavolin/brushes/variant_swap.h"
#include "tavolin/engine/stroke_state.h"
#include "tavolin/views/edit_area.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace
{

constexpr wchar_t window_class[] = L"DauberyX_GhostWindow";
constexpr float indicator_size = 8;
constexpr float least_half_side = 40;
constexpr uint32_t light = 0xFFE6E6E6, dark = 0xFFA9A9A9;

void register_class()
{
    static const bool registered = [] {
        WindowClass description;
        description.name = window_class;
        description.procedure = DefWindowProcW;
        return RegisterClass(description);
    }();
    (void)registered;
}

float half_side(const BrushFootprint& footprint)
{
    return std::max(least_half_side, 2.2f * std::max(footprint.radius_x, footprint.radius_y));
}

const BrushVariant& shown_brush()
{
    return get_variant_swap().ToolVariantOrCurrent();
}

// Around two points.
Path capsule(const RakeEnds& ends, float radius)
{
    const auto circle = [radius](float x, float y) -> FRect {
        return {x - radius, y - radius, 2 * radius, 2 * radius};
    };
    const float axis = std::atan2(ends.y2 - ends.y1, ends.x2 - ends.x1) * 180 / std::numbers::pi_v<float>;
    return Path().Arc(circle(ends.x1, ends.y1), axis + 90, 180).Arc(circle(ends.x2, ends.y2), axis - 90, 180).Close();
}

// At the edge of the footprint: how far the barrel is turned.
void draw_bead(Graphics& graphics, float radius_y)
{
    const FRect place = {-4, -(radius_y + 4), 8, 8};
    graphics.FillPath(Path().Ellipse(place), Fill::Radial(place, 0xFFFFFFFF, dark));
    graphics.StrokePath(Path().Ellipse(place), {light, 1, false, {}});
}

bool turned_by(float from, float to, float tolerance)
{
    return std::abs(from - to) > tolerance;
}

} // namespace

double FloatingGhost::Zoom() const
{
    return m_area.GetPicture()->view_state.zoom / 65536.0;
}

std::optional<RakeEnds> FloatingGhost::Rake() const
{
    const Fixed heading = stroke_state().direction, view = m_area.GetPicture()->view_state.rotation;
    return rake_ends(shown_brush(), Zoom(), heading == no_stroke_direction ? 0 : (heading - view) / 65536.0);
}

int FloatingGhost::Side(const BrushFootprint& footprint) const
{
    constexpr float roomy = 1000; // beyond, no more room for the tilt than the footprint takes
    const float footprint_half = std::max(footprint.radius_x, footprint.radius_y) + indicator_size;
    float half = std::min(half_side(footprint), std::max(footprint_half, roomy));
    if (const std::optional<RakeEnds> rake = Rake())
        half = std::max(half, std::max(footprint.radius_x, footprint.radius_y) +
                                  std::max(std::hypot(rake->x1, rake->y1), std::hypot(rake->x2, rake->y2)));
    return 2 * int(half) + 2 * int(indicator_size);
}

bool FloatingGhost::CreateWindow()
{
    constexpr int largest = 4400; // pixels; the outline would lie outside of any screen
    m_side = Side(brush_footprint(shown_brush(), Zoom(), m_tilt / 90));
    if (m_side > largest)
        return false;
    register_class();
    m_window = CreateWindowExW(WS_EX_NOACTIVATE | WS_EX_LAYERED | WS_EX_TRANSPARENT, window_class, L"", WS_POPUP, 0, 0,
                               m_side, m_side, program_windows().main, 0, nullptr, nullptr);
    if (!m_window)
        return false;
    Render();
    return true;
}

bool FloatingGhost::Track(Point window_point)
{
    if (!m_window && !CreateWindow())
        return false;
    POINT place = {window_point.h, window_point.v};
    if (is_knife_dab(shown_brush().dab_type)) // the pen holds it by its end
        place.x -= std::lround(brush_footprint(shown_brush(), Zoom(), m_tilt / 90).radius_x);
    ClientToScreen(m_area.GetWindow()->native, &place);
    place = {place.x - m_side / 2, place.y - m_side / 2};
    UpdateLayeredWindow(m_window, &place, nullptr, 255);
    ShowWindow(m_window, SW_SHOWNOACTIVATE);
    return true;
}

void FloatingGhost::Hide()
{
    if (m_window)
        ShowWindow(m_window, SW_HIDE);
}

void FloatingGhost::Invalidate()
{
    if (m_window)
        DestroyWindow(std::exchange(m_window, nullptr));
}

void FloatingGhost::UpdatePenState(const GhostPose& pose)
{
    const float tilt = pose.tilt * 90, bearing = 360 - pose.bearing * 360, rotation = 360 - pose.rotation * 360;
    const bool turned =
        turned_by(m_tilt, tilt, 2) || turned_by(m_bearing, bearing, 4) || turned_by(m_rotation, rotation, 4);
    if (!turned && !Rake()) // rakes turn with the stroke
        return;
    m_tilt = tilt;
    m_bearing = bearing;
    m_rotation = rotation;
    if (m_window)
        Render();
}

void FloatingGhost::DrawFootprint(Graphics& graphics, const BrushFootprint& footprint) const
{
    const BrushVariant& brush = shown_brush();
    const float rx = footprint.radius_x, ry = footprint.radius_y;
    const auto stroke = [&](const Path& outline) {
        graphics.StrokePath(outline, {dark, 2.5f, false, {}});
        graphics.StrokePath(outline, {light, 1.2f, false, {}});
    };
    if (const std::optional<RakeEnds> rake = Rake()) {
        stroke(capsule(*rake, std::min(rx, ry)));
        return;
    }
    graphics.Save();
    const double by_view = angle_by_view(brush, m_area.GetPicture()->view_state.rotation);
    const float view = float(by_view * 180 / std::numbers::pi);
    if (is_flat_dab(brush.dab_type))
        graphics.Rotate(brush.angle_animator == ExpressionSource::Bearing    ? m_bearing
                        : brush.angle_animator == ExpressionSource::Rotation ? m_rotation
                                                                             : -view);
    else if (!is_knife_dab(brush.dab_type))
        graphics.Rotate(std::fmod(footprint.angle + m_rotation - view, 360.0f));
    if (footprint.turns_with_bearing)
        graphics.Rotate(m_bearing);
    stroke(Path().Ellipse({-rx, -ry, 2 * rx, 2 * ry}));
    if (std::max(rx, ry) > indicator_size && m_rotation > 0 && m_rotation < 360 && !is_knife_dab(brush.dab_type)) {
        graphics.Rotate(view); // the hand knows nothing of the view
        draw_bead(graphics, float(double(rx) * ry / std::hypot(ry * std::sin(by_view), rx * std::cos(by_view))));
    }
    graphics.Restore();
}

void FloatingGhost::DrawTilt(Graphics& graphics, const BrushFootprint& footprint) const
{
    if (m_tilt == 0 && m_bearing == 0)
        return;
    const float length = std::max(3.0f, half_side(footprint) * m_tilt / 65);
    graphics.Save();
    graphics.Rotate(m_bearing);
    graphics.FillPath(Path().Rectangle({-1.5f, -1.5f, length, 3}),
                      Fill::Linear(-1.5f, 0, length, 0, 0x00FFFFFF, 0xFF808080, false));
    graphics.Restore();
}

void FloatingGhost::Render()
{
    const BrushFootprint footprint = brush_footprint(shown_brush(), Zoom(), m_tilt / 90);
    NativeBitmap picture(m_side, m_side);
    {
        Graphics graphics(picture);
        graphics.Translate(float(m_side) / 2, float(m_side) / 2);
        DrawFootprint(graphics, footprint);
        DrawTilt(graphics, footprint);
    }
    const Surface pixels = picture.Pixels();
    UpdateLayeredWindow(m_window, nullptr, &pixels, 255);
}
