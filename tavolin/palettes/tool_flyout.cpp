#include "tavolin/palettes/tool_flyout.h"

#include "platform/drawing/theme.h"
#include "platform/screen/screen.h"
#include "platform/toolbox/quickdraw.h"
#include "tavolin/interface/button_item.h"

#include <algorithm>

namespace
{

constexpr int edge = 2, shadow_size = 8;

class ToolFlyout
{
public:
    ToolFlyout(std::span<const char* const> icons, const RECT& first)
        : m_icons(icons), m_button{0, 0, first.right - first.left, first.bottom - first.top}
    {
        const SIZE screen = screen_size();
        const int width = int(icons.size()) * m_button.right + 2 * theme::scaled(edge);
        const int height = m_button.bottom + 2 * theme::scaled(edge);
        const int left = std::clamp(int(first.left) - theme::scaled(edge), 0, std::max(0, int(screen.cx) - width));
        const int top = std::clamp(int(first.top) - theme::scaled(edge), 0, std::max(0, int(screen.cy) - height));
        m_window.Place({left, top, left + width, top + height});
        m_window.SetShadow(theme::scaled(shadow_size));
        m_window.MoveBelow(nullptr);
        Draw();
        m_window.Show(true);
    }

    int Pressed() const { return m_pressed; }

    void Press(Point screen_point)
    {
        const int h = screen_point.h - m_window.Bounds().left - theme::scaled(edge);
        const int v = screen_point.v - m_window.Bounds().top - theme::scaled(edge);
        const bool inside = h >= 0 && h < int(m_icons.size()) * m_button.right && v >= 0 && v < m_button.bottom;
        const int now = inside ? h / m_button.right : -1;
        if (std::exchange(m_pressed, now) != now)
            Draw();
    }

private:
    void Draw()
    {
        const RECT& bounds = m_window.Bounds();
        const RECT all = {0, 0, bounds.right - bounds.left, bounds.bottom - bounds.top};
        Graphics graphics(m_window.Pixels());
        graphics.FillRect(all, theme::field);
        graphics.FrameRect(all, theme::border);
        int left = theme::scaled(edge);
        for (int i = 0; i < int(m_icons.size()); ++i, left += m_button.right)
            draw_icon_button(graphics, m_icons[size_t(i)],
                             {left, theme::scaled(edge), left + m_button.right, theme::scaled(edge) + m_button.bottom},
                             i == m_pressed ? IconButtonLook::On : IconButtonLook::Plain);
        m_window.Changed(all);
    }

    const std::span<const char* const> m_icons;
    const RECT m_button; // its size
    int m_pressed = 0;
    ScreenWindow m_window;
};

} // namespace

int open_tool_flyout(std::span<const char* const> icons, const RECT& first_on_screen)
{
    ToolFlyout flyout(icons, first_on_screen);
    Point mouse = {};
    while (follow_mouse(mouse)) {
        Point on_screen = mouse;
        LocalToGlobal(&on_screen);
        flyout.Press(on_screen);
    }
    return flyout.Pressed();
}
