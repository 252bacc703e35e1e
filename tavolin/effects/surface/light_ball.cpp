#include "tavolin/effects/surface/light_ball.h"

#include "bristlon/shared/pixels.h"
#include "platform/drawing/graphics.h"
#include "platform/drawing/theme.h"
#include "platform/renderer/impasto.h"
#include "tavolin/document/rects.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace
{

constexpr float one = 4096; // of the map's terms

int mark_radius()
{
    return theme::scaled(5);
}

} // namespace

void draw_light_mark(Graphics& graphics, float h, float v, float radius, uint32_t colour, bool chosen)
{
    const auto line = float(theme::scaled(1));
    Path oval;
    oval.Ellipse({h - radius, v - radius, 2 * radius, 2 * radius});
    if (chosen) { // its white ring has to show on white, too
        graphics.StrokePath(oval, {0xFF000000, 8 * line, false, {}});
        graphics.StrokePath(oval, {0xFFFFFFFF, 5 * line, false, {}});
    }
    graphics.StrokePath(oval, {0xFF000000, 2 * line, false, {}});
    graphics.FillPath(oval, 0xFF000000 | colour);
}

float LightBall::BestExposure(const CEmap& map)
{
    constexpr float least = 256 / one;
    int brightest = 1;
    for (int i = 0; map.map && i < map.size * map.size; ++i) {
        const int16_t* const terms = map.map[i];
        brightest = std::max(brightest, terms[0] + std::max({terms[1], terms[2], terms[3]}));
    }
    return std::max(one / float(brightest), least);
}

void LightBall::DrawBall(Graphics& graphics, float exposure) const
{
    const int width = rect_width(m_place), height = rect_height(m_place);
    NativeBitmap ball(width, height);
    CEmap lights(m_map); // looking things up is no change, though it may seem so
    for (int v = 0; v < height; ++v)
        for (int h = 0; h < width; ++h) {
            const float x = 2 * float(h) / float(width - 1) - 1, y = 1 - 2 * float(v) / float(height - 1);
            const float length = std::hypot(x, y);
            const float covered = std::clamp((1 - length) * float(width) / 2 + 0.5f, 0.0f, 1.0f);
            uint32_t& pixel = ball.Row(v)[h];
            pixel = theme::face;
            if (covered == 0)
                continue;
            const float inside = one / std::max(length, 1.0f);
            int16_t terms[4];
            lights.get_emap(int16_t(x * inside), int16_t(y * inside), terms);
            uint32_t colour = 0;
            for (int i = 1; i <= 3; ++i)
                colour =
                    colour << 8 | uint32_t(std::clamp(float(terms[0] + terms[i]) / one * exposure, 0.0f, 1.0f) * 255);
            pixel = 0xFF000000 | blend_pixels_f(theme::face, colour, covered);
        }
    graphics.DrawBitmap(ball, m_place.left, m_place.top);
}

void LightBall::Draw(Graphics& graphics, float exposure, bool with_marks, int chosen) const
{
    // Marks may stand over the edge, but nothing else is touched around the ball.
    const auto edge = float(mark_radius() + theme::scaled(3));
    const FRect around = {float(m_place.left) - edge, float(m_place.top) - edge, float(rect_width(m_place)) + 2 * edge,
                          float(rect_height(m_place)) + 2 * edge};
    Path disc;
    disc.Ellipse(around);
    graphics.Save();
    graphics.Clip(disc);
    graphics.FillPath(disc, theme::face);
    DrawBall(graphics, exposure);
    for (int i = 0; with_marks && i < m_map.light_count; ++i) {
        const MapLight& light = m_map.lights[i];
        const Point mark = MarkOf(light);
        uint32_t colour = 0;
        for (const float channel : {light.red, light.green, light.blue})
            colour = colour << 8 | uint32_t(std::clamp(channel, 0.0f, 1.0f) * 255 + 0.5f);
        draw_light_mark(graphics, float(mark.h), float(mark.v), float(mark_radius()), colour, i == chosen);
    }
    graphics.Restore();
}

int LightBall::LightAt(Point place) const
{
    for (int i = m_map.light_count; i-- > 0;) { // the last one is on top
        const Point mark = MarkOf(m_map.lights[i]);
        if (std::abs(place.h - mark.h) <= mark_radius() && std::abs(place.v - mark.v) <= mark_radius())
            return i;
    }
    return -1;
}

// The light stands twice as far from the viewer's direction as the ball's surface looks there.
std::array<float, 3> LightBall::DirectionAt(Point place) const
{
    constexpr float edge = 0.99f;
    float x = 2 * float(place.h - m_place.left) / float(rect_width(m_place) - 1) - 1;
    float y = 1 - 2 * float(place.v - m_place.top) / float(rect_height(m_place) - 1);
    if (const float length = std::hypot(x, y); length >= 1) {
        x *= edge / length;
        y *= edge / length;
    }
    const float angle = 2 * std::asin(std::hypot(x, y)), turn = std::atan2(y, x);
    return {std::cos(turn) * std::sin(angle), std::sin(turn) * std::sin(angle), std::cos(angle)};
}

Point LightBall::MarkOf(const MapLight& light) const
{
    const float out = std::sin(std::acos(std::clamp(light.z, -1.0f, 1.0f)) / 2), turn = std::atan2(light.y, light.x);
    const float x = std::cos(turn) * out, y = std::sin(turn) * out;
    return {int16_t(float(m_place.top) + (1 - y) / 2 * float(rect_height(m_place) - 1)),
            int16_t(float(m_place.left) + (x + 1) / 2 * float(rect_width(m_place) - 1))};
}
