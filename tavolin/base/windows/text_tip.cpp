#include "tavolin/base/windows/text_tip.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/port_graphics.h"
#include "platform/toolbox/port_scopes.h"
#include "tavolin/base/windows/monitor_manager.h"

namespace
{

constexpr int widest_text = 320; // pixels at scale 1; longer lines go on in the next

NativeFont tip_font()
{
    return {{}, float(theme::scaled(theme::text_size))};
}

int margin()
{
    return theme::scaled(theme::padding);
}

// Below and right of the pointer, or above it where the screen ends.
Rect tip_bounds(const std::wstring& text, Point place, WindowPtr window)
{
    const int below = theme::scaled(20), beside = theme::scaled(5);
    const SIZE size = measure_text(text, tip_font(), float(theme::scaled(widest_text)));
    const int height = size.cy + margin() + 1, width = size.cx + 2 * margin() + 1;
    const CurrentPort port(window);
    LocalToGlobal(&place);
    const int top = place.v + below, left = place.h + beside;
    Rect bounds = {int16_t(top), int16_t(left), int16_t(top + height), int16_t(left + width)};
    MonitorManager::Instance().FitRectToMonitor(bounds);
    if (bounds.top < top) {
        bounds.top = int16_t(place.v - beside - height);
        bounds.bottom = int16_t(place.v - beside);
    }
    return bounds;
}

void draw_tip(WindowRecord& tip, const std::wstring& text)
{
    const Rect& area = tip.portRect;
    const RECT place = {area.left, area.top, area.right, area.bottom};
    PortGraphics graphics(tip);
    graphics.FillRect(place, theme::tip);
    graphics.FrameRect(place, theme::border);
    graphics.SetFont(tip_font());
    graphics.DrawString(text,
                        {float(margin()), float(margin()) / 2, float(area.right - 2 * margin()), float(area.bottom)},
                        theme::text, {Align::Near, Align::Near, true, false, false});
}

} // namespace

WindowPtr show_text_tip_window(const std::wstring& text, Point place, WindowPtr window)
{
    if (!text_tips_shown() || text.empty())
        return nullptr;
    const Rect bounds = tip_bounds(text, place, window);
    constexpr uint8_t no_title[1] = {0};
    const WindowPtr tip = NewCWindow(nullptr, &bounds, no_title, true, kBorderlessWindow, nullptr, false, 0);
    if (!tip)
        return nullptr;
    BeginUpdate(tip); // nothing else will draw it
    draw_tip(*tip, text);
    EndUpdate(tip);
    return tip;
}

bool& text_tips_shown()
{
    static bool shown = true;
    return shown;
}
