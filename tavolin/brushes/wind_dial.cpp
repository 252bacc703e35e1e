#include "nxcore/strings/wide_string.h"
#include "platform/drawing/theme.h"
#include "tavolin/brushes/control_items.h"
#include "tavolin/brushes/variant_swap.h"
#include "tavolin/brushes/wind_direction.h"
#include "tavolin/interface/object_ids.h"

#include <cmath>
#include <numbers>

namespace
{

constexpr float shaft_width = 3, head_width = 10, head_length = 9;

class WindDial : public PaletteItem
{
public:
    WindDial() : PaletteItem(objects::wind_direction), m_title(control_text(L"Wind Direction")) {}

    void Draw(Graphics& graphics) override
    {
        const RECT& place = Place();
        const uint32_t colour = IsEnabled() ? theme::text : theme::disabled_text;
        const float line = float(place.bottom - place.top) / 2, width = float(place.right - place.left) - 2 * Radius();
        const TextLayout layout = {Align::Near, Align::Centre, false, true, false};
        graphics.SetFont({{}, float(theme::scaled(theme::text_size))});
        graphics.DrawString(m_title, {float(place.left), float(place.top), width, line}, colour, layout);
        graphics.DrawString(utf8_to_w(wind_direction_text()) + L"\u00B0",
                            {float(place.left), float(place.top) + line, width, line}, colour, layout);
        const float radius = Radius() - float(theme::scaled(2));
        graphics.Save();
        graphics.Translate(CentreX(), CentreY());
        graphics.FillPath(Path().Ellipse({-radius, -radius, 2 * radius, 2 * radius}), theme::field);
        graphics.StrokePath(Path().Ellipse({-radius, -radius, 2 * radius, 2 * radius}), {theme::border, 1, false, {}});
        graphics.Rotate(float(-brush_in_hand().diffuse_direction * 180 / std::numbers::pi));
        graphics.FillPath(Arrow(radius * 0.8f), colour);
        graphics.Restore();
    }

    void Click(const EventRecord& event) override
    {
        Point mouse = event.where;
        if (std::hypot(float(mouse.h) - CentreX(), float(mouse.v) - CentreY()) > Radius())
            return;
        do
            TurnTo(mouse);
        while (follow_mouse(mouse));
        commit_wind_direction();
    }

private:
    float Radius() const { return float(Place().bottom - Place().top) / 2; }
    float CentreX() const { return float(Place().right) - Radius(); }
    float CentreY() const { return float(Place().top) + Radius(); }

    static Path Arrow(float length)
    {
        const float shaft = float(theme::scaled(1)) * shaft_width / 2, head = float(theme::scaled(1)) * head_width / 2;
        const float neck = length - float(theme::scaled(1)) * head_length;
        return Path()
            .MoveTo(-length, -shaft)
            .LineTo(neck, -shaft)
            .LineTo(neck, -head)
            .LineTo(length, 0)
            .LineTo(neck, head)
            .LineTo(neck, shaft)
            .LineTo(-length, shaft)
            .Close();
    }

    // Near the centre a hand cannot aim.
    void TurnTo(Point mouse)
    {
        constexpr float too_near = 3;
        const float x = float(mouse.h) - CentreX(), y = CentreY() - float(mouse.v);
        if (std::hypot(x, y) < too_near)
            return;
        const float angle = std::atan2(y, x);
        set_wind_direction(angle < 0 ? angle + 2 * std::numbers::pi_v<float> : angle);
    }

    const std::wstring m_title;
};

} // namespace

std::unique_ptr<PaletteItem> make_wind_dial()
{
    return std::make_unique<WindDial>();
}
