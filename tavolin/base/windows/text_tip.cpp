#include "tavolin/base/windows/text_tip.h"

#include "platform/drawing/theme.h"
#include "platform/toolbox/port_scopes.h"
#include "tavolin/base/dialogs/dialog_fonts.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/base/toolbox/port_colours.h"
#include "tavolin/base/windows/monitor_manager.h"

#include <algorithm>
#include <sstream>
#include <vector>

namespace
{

constexpr int16_t line_height = 13;

std::vector<std::string> lines_of(const std::string& text)
{
    std::vector<std::string> lines;
    std::istringstream stream(text);
    for (std::string line; std::getline(stream, line);)
        lines.push_back(line);
    return lines;
}

int16_t widest_line_width(const std::vector<std::string>& lines)
{
    int16_t widest = 0;
    uint8_t pascal[256];
    for (const std::string& line : lines) {
        string_to_pstring(line, pascal);
        widest = std::max(widest, StringWidth(pascal));
    }
    return widest;
}

// Below and right of the pointer.
Rect tip_bounds(const std::vector<std::string>& lines, Point place, WindowPtr window)
{
    constexpr int16_t below = 20, beside = 5, margins = 4;
    const CurrentPort port(window);
    use_ui_font();
    LocalToGlobal(&place);
    const auto top = int16_t(place.v + below), left = int16_t(place.h + beside);
    Rect bounds = {top, left, int16_t(top + line_height * int16_t(lines.size())),
                   int16_t(left + widest_line_width(lines) + margins)};
    MonitorManager::Instance().FitRectToMonitor(bounds);
    return bounds;
}

} // namespace

WindowPtr show_text_tip_window(const std::string& text, Point place, WindowPtr window)
{
    const std::vector<std::string> lines = lines_of(text);
    if (!text_tips_shown() || lines.empty())
        return nullptr;
    const Rect bounds = tip_bounds(lines, place, window);
    constexpr uint8_t no_title[1] = {0};
    const WindowPtr tip = NewCWindow(nullptr, &bounds, no_title, true, kBorderlessWindow, nullptr, false, 0);
    if (!tip)
        return nullptr;
    const CurrentPort port(tip);
    use_ui_font();
    rgb_back_color(theme::tip);
    rgb_fore_color(theme::text);
    EraseRect(&tip->portRect);
    uint8_t pascal[256];
    for (size_t i = 0; i < lines.size(); ++i) {
        MoveTo(2, int16_t(line_height * int16_t(i + 1) - 2));
        string_to_pstring(lines[i], pascal);
        DrawString(pascal);
    }
    return tip;
}

bool& text_tips_shown()
{
    static bool shown = true;
    return shown;
}
