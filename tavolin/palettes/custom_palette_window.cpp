#include "tavolin/palettes/custom_palette_window.h"

#include "platform/drawing/control_parts.h"
#include "platform/drawing/theme.h"
#include "platform/screen/region.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/port_graphics.h"
#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/windows/window.h"
#include "tavolin/interface/drag_picture.h"
#include "tavolin/palettes/custom_palette_changes.h"
#include "tavolin/upcalls/ui_bindings.h"

#include <algorithm>

namespace
{

constexpr int margin = 8, gap = 4, side = 36, text_padding = 8;

} // namespace

class CustomPaletteWindow::ButtonItem : public PaletteItem
{
public:
    ButtonItem(CustomPaletteWindow& window, size_t place)
        : m_window(window), m_data(window.m_data), m_place(place), m_label(Button().command->Label())
    {
        Button().command->Attach(*this);
    }
    ~ButtonItem() override { unbind_control({0, 0, this}); }

    int Width() const
    {
        const int text = int(measure_text(m_label, Font()).cx) + 2 * theme::scaled(text_padding);
        return Button().picture ? theme::scaled(side) : text;
    }

    std::wstring HelpText() const override { return m_label; }
    void SetEnabled(bool) override { FollowCommand(); }
    void SetTitle(const std::wstring&) override { FollowCommand(); }

    void Draw(Graphics& graphics) override
    {
        PartState state;
        state.pressed = m_pressed;
        state.disabled = !Button().command->IsPossible();
        draw_button_frame(graphics, Place(), state);
        const int edge = theme::scaled(3);
        const FRect inside = {float(Place().left + edge), float(Place().top + edge),
                              float(Place().right - Place().left - 2 * edge),
                              float(Place().bottom - Place().top - 2 * edge)};
        if (const NativeBitmap* const picture = Button().picture.get()) {
            graphics.DrawBitmap(*picture, inside, {0, 0, float(picture->Width()), float(picture->Height())});
        } else {
            graphics.SetFont(Font());
            graphics.DrawString(m_label, inside, state.disabled ? theme::disabled_text : theme::text,
                                {Align::Centre, Align::Centre, false, true, false});
        }
    }

    // A press that moves away takes the button along.
    void Click(const EventRecord& event) override
    {
        Point mouse = event.where;
        std::optional<DragPicture> dragged;
        ShowPressed(true);
        while (follow_mouse(mouse)) {
            ShowPressed(Holds(mouse) || (!dragged && still_clicks(mouse.h - event.where.h, mouse.v - event.where.v)));
            if (!m_pressed && !dragged)
                dragged.emplace(Button().picture, m_label);
            if (dragged)
                dragged->Follow(OnScreen(mouse));
        }
        const bool inside = m_pressed;
        ShowPressed(false);
        dragged.reset();
        const POINT end = OnScreen(mouse);
        if (inside && event.message != kTipBounced)
            run_custom_palette_command(*Button().command);
        else if (!inside)
            move_custom_button(m_data, m_place, {int16_t(end.y), int16_t(end.x)});
    }

private:
    static NativeFont Font() { return {{}, float(theme::scaled(theme::text_size))}; }

    static POINT OnScreen(Point point)
    {
        LocalToGlobal(&point);
        return {point.h, point.v};
    }

    CustomButton& Button() const { return m_data.buttons[m_place]; }

    void FollowCommand()
    {
        if (m_place >= m_data.buttons.size() || !Button().command) // it is gone, and this goes next
            return;
        if (const std::wstring now = Button().command->Label(); now != m_label) {
            m_label = now;
            m_window.UpdateHelpText(*this, m_label);
            m_window.Rearrange();
        }
        Redraw(false);
    }

    void ShowPressed(bool now)
    {
        if (std::exchange(m_pressed, now) != now)
            Redraw(true);
    }

    CustomPaletteWindow& m_window;
    CustomPaletteData& m_data;
    const size_t m_place;
    std::wstring m_label;
    bool m_pressed = false;
};

CustomPaletteWindow::CustomPaletteWindow(CustomPaletteData& data) : m_data(data)
{
    Rebuild();
}

void CustomPaletteWindow::Rebuild()
{
    for (ButtonItem* const button : m_buttons)
        unbind_control({0, 0, button}); // it lives on for a while
    Clear();
    m_buttons.clear();
    for (size_t place = 0; place < m_data.buttons.size(); ++place)
        m_buttons.push_back(Add(std::make_unique<ButtonItem>(*this, place)));
    Rearrange();
}

// Beside each other as long as the width allows.
template <class Use>
int CustomPaletteWindow::Flow(int width, Use&& use) const
{
    const int edge = theme::scaled(margin), between = theme::scaled(gap), height = theme::scaled(side);
    const int right = std::max(width - edge, edge + height);
    int left = edge, top = edge;
    for (ButtonItem* const button : m_buttons) {
        const int own = std::min(button->Width(), right - edge);
        if (left > edge && left + own > right) {
            left = edge;
            top += height + between;
        }
        use(*button, RECT{left, top, left + own, top + height});
        left += own + between;
    }
    return top + height + edge;
}

int CustomPaletteWindow::HeightFor(int width) const
{
    return Flow(width, [](ButtonItem&, const RECT&) {});
}

void CustomPaletteWindow::Layout(int width, int)
{
    Flow(width, [](ButtonItem& button, const RECT& place) { button.SetPlace(place); });
}

MenuHandle CustomPaletteWindow::Menu() const
{
    return menu_of_custom_palette(m_data);
}

int CustomPaletteWindow::ButtonAt(Point on_screen) const
{
    const CurrentPort current(Window());
    GlobalToLocal(&on_screen);
    const auto behind = [&](const ButtonItem* button) {
        const RECT& place = button->Place();
        return on_screen.v < place.top || (on_screen.v < place.bottom && on_screen.h < (place.left + place.right) / 2);
    };
    return int(std::ranges::find_if(m_buttons, behind) - m_buttons.begin());
}
