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
        : icons(icons), button{0, 0, first.right - first.left, first.bottom - first.top}
    {
        const SIZE screen = screen_size();
        const int width = int(icons.size()) * button.right + 2 * theme::scaled(edge);
        const int height = button.bottom + 2 * theme::scaled(edge);
        const int left = std::clamp(int(first.left) - theme::scaled(edge), 0, std::max(0, int(screen.cx) - width));
        const int top = std::clamp(int(first.top) - theme::scaled(edge), 0, std::max(0, int(screen.cy) - height));
        window.Place({left, top, left + width, top + height});
        window.SetShadow(theme::scaled(shadow_size));
        window.MoveBelow(nullptr);
        Draw();
        window.Show(true);
    }

    int Pressed() const { return pressed; }

    void Press(Point screen_point)
    {
        const int h = screen_point.h - window.Bounds().left - theme::scaled(edge);
        const int v = screen_point.v - window.Bounds().top - theme::scaled(edge);
        const bool inside = h >= 0 && h < int(icons.size()) * button.right && v >= 0 && v < button.bottom;
        const int now = inside ? h / button.right : -1;
        if (std::exchange(pressed, now) != now)
            Draw();
    }

private:
    void Draw()
    {
        const RECT& bounds = window.Bounds();
        const RECT all = {0, 0, bounds.right - bounds.left, bounds.bottom - bounds.top};
        Graphics graphics(window.Pixels());
        graphics.FillRect(all, theme::field);
        graphics.FrameRect(all, theme::border);
        int left = theme::scaled(edge);
        for (int i = 0; i < int(icons.size()); ++i, left += button.right)
            draw_icon_button(graphics, icons[size_t(i)],
                             {left, theme::scaled(edge), left + button.right, theme::scaled(edge) + button.bottom},
                             i == pressed ? IconButtonLook::On : IconButtonLook::Plain);
        window.Changed(all);
    }

    const std::span<const char* const> icons;
    const RECT button; // its size
    int pressed = 0;
    ScreenWindow window;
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
