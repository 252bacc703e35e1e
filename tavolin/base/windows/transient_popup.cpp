#include "tavolin/base/windows/transient_popup.h"

#include "platform/windows/input.h"
#include "tavolin/base/content/preference_record.h"

#include <utility>

namespace
{

WindowPtr popup = nullptr;
WindowPtr below_mouse = nullptr; // when it came

WindowPtr window_at(Point mouse)
{
    WindowPtr window = nullptr;
    MacFindWindow(mouse, &window);
    return window;
}

} // namespace

WindowPtr set_transient_popup(WindowPtr window)
{
    if (!popup && window) {
        POINT mouse;
        GetCursorPos(&mouse);
        popup = window;
        below_mouse = window_at({int16_t(mouse.y), int16_t(mouse.x)});
    }
    return window;
}

WindowPtr transient_popup()
{
    return popup;
}

void close_transient_popup()
{
    if (const WindowPtr closing = std::exchange(popup, nullptr))
        DisposeWindow(closing);
}

void close_transient_popup_left_by(Point mouse)
{
    if (!popup || !popup_option_on())
        return;
    const WindowPtr window = window_at(mouse);
    if (window != popup && window != below_mouse)
        close_transient_popup();
}

bool popup_option_on()
{
    return preference_record().Get<bool>(preference_field::close_popups);
}

void set_popup_option(bool on)
{
    preference_record().Set(preference_field::close_popups, on);
    save_preference_record();
}

void toggle_popup_option()
{
    set_popup_option(!popup_option_on());
}
