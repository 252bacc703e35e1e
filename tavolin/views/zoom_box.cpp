#include "tavolin/views/zoom_box.h"

#include "bristlon/shared/fixed_math.h"
#include "platform/drawing/context.h"
#include "platform/drawing/theme.h"
#include "platform/toolbox/text.h"
#include "platform/toolbox/windows.h"
#include "platform/windows/controls.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/window.h"
#include "tavolin/base/dialogs/number_items.h"
#include "tavolin/interface/icons.h"
#include "tavolin/interface/typing_field.h"
#include "tavolin/views/document_window.h"
#include "tavolin/views/view_zoom.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace
{

constexpr int zoom_box_slot = 1;                                    // of the field
constexpr double least_log = -2, greatest_log = 1.2041199826559248; // 1% and 1600%

int text_width()
{
    return theme::scaled(46);
}

// From the icon to the text.
struct Track {
    float left, right;
};
Track track_of(int box_width)
{
    const int margin = theme::scaled(6);
    return {float(scroll_bar_width() + margin), float(box_width - text_width() - margin)};
}

WNDPROC& field_procedure()
{
    static WNDPROC procedure = nullptr;
    return procedure;
}

// Return takes the text over, Escape and a click elsewhere leave the zoom as it was.
LRESULT typed_in_field(HWND window, UINT message, WPARAM wparam, LPARAM lparam)
{
    auto* const box = reinterpret_cast<DbryDocScaleSlider*>(GetWindowLong(window, zoom_box_slot));
    if (message == WM_KEYDOWN && redo_typing(window, field_procedure(), int(wparam)))
        return 0;
    if (message == WM_KEYDOWN && is_command_while_typing(int(wparam))) {
        box->EndTyping(true);
        return SendMessage(GetFocus(), message, wparam, lparam);
    }
    const bool accepts = message == WM_KEYDOWN && (wparam == VK_RETURN || wparam == VK_ENTER);
    const bool cancels = message == WM_KILLFOCUS || (message == WM_KEYDOWN && wparam == VK_ESCAPE);
    if (!accepts && !cancels)
        return CallWindowProc(field_procedure(), window, message, wparam, lparam);
    box->EndTyping(accepts);
    return 0;
}

std::wstring percentage(Fixed zoom)
{
    return std::to_wstring((int64_t(zoom) + 8) * 100 >> 16);
}

} // namespace

void DbryDocScaleSlider::Paint(Graphics& graphics, const RECT& place)
{
    const Fixed zoom = GetDocWindow()->GetEditArea().GetPicture()->view_state.zoom;
    const auto [left, right] = track_of(place.right);
    const float middle = float(place.bottom) / 2;
    const double part = (std::log10(zoom / 65536.0) - least_log) / (greatest_log - least_log);
    const float knob = left + float(part) * (right - left), size = float(theme::scaled(8));
    graphics.FillRect(place, theme::face);
    draw_icon(graphics, "Magnifier", {0, 0, scroll_bar_width(), place.bottom});
    graphics.Line(left, middle, right, middle, {theme::thumb, float(theme::scaled(2)), true, {}});
    graphics.FillPath(Path().Ellipse({knob - size / 2, middle - size / 2, size, size}), theme::accent);
    const FRect text = {float(place.right - text_width()), 0, float(text_width() - theme::scaled(4)),
                        float(place.bottom)};
    graphics.SetFont({{}, float(theme::scaled(theme::text_size))});
    graphics.DrawString(percentage(zoom) + L"%", text, theme::text, {Align::Far, Align::Centre, false, false, false});
}

Fixed DbryDocScaleSlider::ZoomAt(int x) const
{
    const auto [left, right] = track_of(GetRect().GetWidth());
    const double part = std::clamp((x - left) / double(right - left), 0.0, 1.0);
    return to_fixed(std::pow(10, least_log + part * (greatest_log - least_log)));
}

void DbryDocScaleSlider::Press(POINT point)
{
    EndTyping(false);
    m_dragging = point.x < GetRect().GetWidth() - text_width();
    if (m_dragging)
        Drag(point);
    else
        BeginTyping();
}

void DbryDocScaleSlider::Drag(POINT point)
{
    if (!m_dragging)
        return;
    set_view_scale(ZoomAt(point.x), GetDocWindow()->GetEditArea(), ZoomJump::ToLastStep);
    Invalidate();
}

void DbryDocScaleSlider::BeginTyping()
{
    const TNxRect& place = GetRect();
    m_field =
        CreateWindowExW(0, L"Edit", percentage(GetDocWindow()->GetEditArea().GetPicture()->view_state.zoom).c_str(),
                        WS_CHILD | WS_VISIBLE | ES_RIGHT | ES_AUTOHSCROLL, place.GetWidth() - text_width(), 0,
                        text_width(), place.GetHeight(), m_native, 0, nullptr, nullptr);
    SetWindowLong(m_field, zoom_box_slot, intptr_t(this));
    field_procedure() = WNDPROC(SetWindowLong(m_field, GWL_WNDPROC, intptr_t(typed_in_field)));
    SendMessage(m_field, EM_SETSEL, 0, -1);
    SetFocus(m_field);
}

void DbryDocScaleSlider::EndTyping(bool apply)
{
    const HWND field = std::exchange(m_field, nullptr);
    if (!field)
        return;
    const std::wstring text = GetWindowText(field);
    if (GetFocus() == field)
        SetFocus(GetDocWindow()->GetWindow()->native);
    DestroyWindow(field);
    double typed = 0;
    uint8_t number[256];
    wide_to_pascal(text, number);
    if (apply && !text.empty() && parse_real_in_range(number, typed, 1, 0, false)) // 1 to 0: any
        set_view_scale(Fixed(std::clamp(typed, 1.0, 1600.0) * 655.36 + 0.5), GetDocWindow()->GetEditArea());
    Invalidate();
}
