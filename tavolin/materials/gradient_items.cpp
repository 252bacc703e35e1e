#include "tavolin/materials/gradient_items.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/fixed.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/interface/button_item.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/materials/current_gradation.h"
#include "tavolin/materials/gradient_library.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <functional>
#include <numbers>

namespace
{

constexpr double full_turn = 2 * std::numbers::pi;

std::wstring gradient_text(const wchar_t* key)
{
    return StringTable::Instance().Lookup(L"Gradients Palette", key);
}

// Shows the current gradient, which may follow the painter's colours.
class GradientItem : public PaletteItem
{
public:
    explicit GradientItem(int16_t object_id)
        : PaletteItem(object_id), m_listener(listen_to_colors([this] {
              if (current_gradation().of_current_colours)
                  Redraw(false);
          }))
    {
    }
    ~GradientItem() override { stop_listening_to_colors(m_listener); }

private:
    const int m_listener;
};

// --- The ring

// As long as the mouse is held, `show` hears how far the gradient has turned by now.
void animate_grad_square(Point mouse, const std::function<void(Fixed turned)>& show)
{
    constexpr Fixed step = 3072;
    for (Fixed turned = 0; follow_mouse(mouse, 0);) {
        turned += FixMul(step, current_gradation().spirality);
        show(turned);
    }
}

class GradientRing : public GradientItem
{
public:
    GradientRing() : GradientItem(objects::grad_angle) {}

    std::wstring HelpText() const override
    {
        return gradient_text(current_gradation().type == GradationType::Spiral ? L"Wind" : L"Turn");
    }
    std::wstring HelpTextAt(Point point) const override
    {
        return IsOnButton(point) ? gradient_text(L"Animate") : HelpText();
    }

    void Draw(Graphics& graphics) override
    {
        const float radius = Radius();
        const FRect ring = {CentreX() - radius, CentreY() - radius, 2 * radius, 2 * radius};
        graphics.FillPath(Path().Ellipse(ring), theme::field);
        graphics.StrokePath(Path().Ellipse(ring), {theme::border, 1, false, {}});

        const float inside = radius - Band();
        const FRect disc = {CentreX() - inside, CentreY() - inside, 2 * inside, 2 * inside};
        const int side = std::max(int(std::ceil(2 * inside)), 1);
        graphics.Save();
        graphics.Clip(Path().Ellipse(disc));
        Gradation shown = current_gradation();
        shown.angle += m_turned;
        graphics.DrawBitmap(*gradation_picture(shown, side, side), disc.x, disc.y);
        graphics.Restore();

        const double angle = m_winds ? Turns() * full_turn : current_gradation().angle / 65536.0;
        const float way = radius - Band() / 2, knob = Band() / 2 - 1;
        const float x = CentreX() + way * float(std::cos(angle)), y = CentreY() - way * float(std::sin(angle));
        graphics.FillPath(Path().Ellipse({x - knob, y - knob, 2 * knob, 2 * knob}), theme::accent);

        graphics.SetFont({{}, float(theme::scaled(theme::small_text_size))});
        graphics.DrawString(ValueText(),
                            {float(Place().left), CentreY() + radius + 1, float(Place().right - Place().left),
                             float(theme::scaled(text_height))},
                            theme::text, {Align::Centre, Align::Centre, false, false, false});
        draw_icon_button(graphics, "ScriptPlay", ButtonPlace(),
                         m_is_animated ? IconButtonLook::Pressed : IconButtonLook::Plain);
    }

    void Click(const EventRecord& event) override
    {
        Point mouse = event.where;
        if (IsOnButton(mouse))
            return Animate(mouse);
        if (std::hypot(mouse.h - CentreX(), mouse.v - CentreY()) > Radius())
            return;
        m_winds = event.modifiers & cmdKey && current_gradation().type == GradationType::Spiral;
        double before = AngleOf(mouse);
        if (!m_winds)
            turn_gradation(Fixed(before * 65536));
        while (follow_mouse(mouse)) {
            const double angle = AngleOf(mouse);
            if (m_winds) // the shorter way round
                wind_gradation(current_gradation().spirality +
                               Fixed(std::remainder(angle - before, full_turn) / full_turn * 65536));
            else
                turn_gradation(Fixed(angle * 65536));
            before = angle;
        }
        m_winds = false;
        Redraw(false);
        record_gradation_options();
    }

    bool HasFixedValue() const override { return true; }
    Fixed GetFixedValue() const override { return m_winds ? current_gradation().spirality : Degrees() * 65536; }
    bool AsksForValue() const override { return true; }

private:
    static constexpr int text_height = 14;

    static float Band() { return float(theme::scaled(11)); }
    float Radius() const
    {
        const int height = Place().bottom - Place().top - theme::scaled(text_height);
        return float(std::min<int>(Place().right - Place().left, height)) / 2 - 1;
    }
    float CentreX() const { return float(Place().left + Place().right) / 2; }
    float CentreY() const { return float(Place().top) + Radius() + 1; }

    RECT ButtonPlace() const // beside the text
    {
        const int side = theme::scaled(text_height + 2);
        return {Place().right - side, Place().bottom - side, Place().right, Place().bottom};
    }
    bool IsOnButton(Point point) const
    {
        const RECT place = ButtonPlace();
        return point.h >= place.left && point.h < place.right && point.v >= place.top && point.v < place.bottom;
    }

    void Animate(Point mouse)
    {
        const auto show = [this](bool is_animated, Fixed turned) {
            m_is_animated = is_animated;
            m_turned = turned;
            Redraw(true);
        };
        show(true, 0);
        animate_grad_square(mouse, [&show](Fixed turned) { show(true, turned); });
        show(false, 0);
    }

    double AngleOf(Point mouse) const
    {
        const double angle = std::atan2(CentreY() - mouse.v, mouse.h - CentreX());
        return angle < 0 ? angle + full_turn : angle;
    }

    static int Degrees()
    {
        return int(std::lround(current_gradation().angle / 65536.0 * 180 / std::numbers::pi) % 360);
    }
    static double Turns() { return current_gradation().spirality / 65536.0; }

    std::wstring ValueText() const
    {
        wchar_t text[32];
        if (m_winds)
            std::swprintf(text, std::size(text), L"%.1f", Turns());
        else
            std::swprintf(text, std::size(text), L"%d\u00B0", Degrees());
        return text;
    }

    bool m_winds = false; // while it is dragged
    bool m_is_animated = false;
    Fixed m_turned = 0; // then, beyond its own angle
};

// --- Small pictures side by side, one of which holds

class GradientVariants : public GradientItem
{
public:
    GradientVariants(int16_t object_id, int count, int columns)
        : GradientItem(object_id), m_count(count), m_columns(columns)
    {
    }

    void Draw(Graphics& graphics) override
    {
        for (int i = 0; i < m_count; ++i) {
            RECT place = PlaceOf(i);
            const bool holds = i == Current();
            graphics.FrameRect(place, holds ? theme::accent : theme::face, theme::scaled(2));
            place = inset(place, theme::scaled(3));
            graphics.DrawBitmap(*gradation_picture(Variant(i), place.right - place.left, place.bottom - place.top),
                                float(place.left), float(place.top));
            graphics.FrameRect(place, theme::border);
        }
    }

    void Click(const EventRecord& event) override
    {
        for (int i = 0; i < m_count; ++i) {
            const RECT place = PlaceOf(i);
            if (event.where.h >= place.left && event.where.h < place.right && event.where.v >= place.top &&
                event.where.v < place.bottom)
                Choose(i);
        }
    }

    bool HasShortValue() const override { return true; }
    int16_t GetShortValue() const override { return int16_t(Current()); }
    bool AsksForValue() const override { return true; }

protected:
    virtual int Current() const = 0;
    virtual Gradation Variant(int index) const = 0;
    virtual void Choose(int index) = 0;

private:
    static RECT inset(const RECT& place, int by)
    {
        return {place.left + by, place.top + by, place.right - by, place.bottom - by};
    }

    RECT PlaceOf(int index) const
    {
        const int rows = (m_count + m_columns - 1) / m_columns;
        const int width = Place().right - Place().left, height = Place().bottom - Place().top;
        const int column = index % m_columns, row = index / m_columns;
        return {Place().left + width * column / m_columns, Place().top + height * row / rows,
                Place().left + width * (column + 1) / m_columns, Place().top + height * (row + 1) / rows};
    }

    const int m_count, m_columns;
};

class GradientTypes : public GradientVariants
{
public:
    GradientTypes() : GradientVariants(objects::grad_type, 4, 4) {}
    std::wstring HelpText() const override { return gradient_text(L"Types"); }

private:
    int Current() const override { return int(current_gradation().type); }
    Gradation Variant(int index) const override
    {
        Gradation variant = current_gradation();
        variant.type = GradationType(index);
        return variant;
    }
    void Choose(int index) override { set_gradation_type(GradationType(index)); }
};

class GradientOrders : public GradientVariants
{
public:
    GradientOrders() : GradientVariants(objects::grad_order, 6, 3) {}
    std::wstring HelpText() const override { return gradient_text(L"Orders"); }

private:
    int Current() const override { return int(current_gradation().order); }
    Gradation Variant(int index) const override
    {
        Gradation variant = current_gradation();
        variant.type = GradationType::Linear;
        variant.angle = 0;
        variant.order = GradationOrder(index);
        return variant;
    }
    void Choose(int index) override { set_gradation_order(GradationOrder(index)); }
};

} // namespace

std::unique_ptr<PaletteItem> make_gradient_ring()
{
    return std::make_unique<GradientRing>();
}

std::unique_ptr<PaletteItem> make_gradient_types()
{
    return std::make_unique<GradientTypes>();
}

std::unique_ptr<PaletteItem> make_gradient_orders()
{
    return std::make_unique<GradientOrders>();
}
