#include "tavolin/views/document_buttons.h"
#include "tavolin/layers/wet/impasto.h"

#include "platform/drawing/context.h"
#include "platform/drawing/theme.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/window.h"
#include "tavolin/base/texts/menu_texts.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/windows/transient_popup.h"
#include "tavolin/colour/document_colours.h"
#include "tavolin/colour/profile_commands.h"
#include "tavolin/commands/command_table.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/canvas_grid.h"
#include "tavolin/document/selection.h"
#include "tavolin/interface/icons.h"
#include "tavolin/interface/pop_up_menu.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/materials/tracing_paper.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/selections.h"
#include "tavolin/views/document_window.h"
#include "tavolin/views/navigator.h"

#include <utility>

namespace
{

constexpr wchar_t control_class[] = L"DauberyDocControl";
constexpr int control_slot = 0; // of the native window
constexpr uintptr_t hold_timer = 1;

void press_control(HWND window, DbryDocCustomControl& control, POINT point)
{
    close_transient_popup();
    if (menu_bar_is_modal())
        return;
    SetCapture(window);
    SetTimer(window, hold_timer, GetDoubleClickTime(), nullptr);
    control.Press(point);
}

void hold_control(HWND window, DbryDocCustomControl& control)
{
    KillTimer(window, hold_timer);
    POINT point;
    GetCursorPos(&point);
    ScreenToClient(window, &point);
    if (GetCapture() == window)
        control.Hold(point);
}

void release_control(HWND window, DbryDocCustomControl& control, POINT point)
{
    KillTimer(window, hold_timer);
    if (GetCapture() != window)
        return;
    ReleaseCapture();
    control.Release(point);
}

LRESULT control_procedure(HWND window, UINT message, WPARAM wparam, LPARAM lparam)
{
    auto* const control = reinterpret_cast<DbryDocCustomControl*>(GetWindowLong(window, control_slot));
    if (!control)
        return DefWindowProcW(window, message, wparam, lparam);
    switch (message) {
    case WM_PAINT: {
        PAINTSTRUCT paint;
        RECT place;
        GetClientRect(window, &place);
        if (const HDC context = BeginPaint(window, &paint))
            control->Paint(*context, place);
        EndPaint(window, &paint);
        return 0;
    }
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
        press_control(window, *control, message_point(lparam));
        return 0;
    case WM_MOUSEMOVE:
        if (GetCapture() == window)
            control->Drag(message_point(lparam));
        return 0;
    case WM_TIMER:
        hold_control(window, *control);
        return 0;
    case WM_LBUTTONUP:
        release_control(window, *control, message_point(lparam));
        return 0;
    default:
        return DefWindowProcW(window, message, wparam, lparam);
    }
}

void register_control_class()
{
    static const bool registered = [] {
        WindowClass description;
        description.name = control_class;
        description.procedure = control_procedure;
        return RegisterClass(description);
    }();
    (void)registered;
}

// How much of the clone source shows through, in steps of ten percent.
void choose_tracing_opacity(Point place)
{
    constexpr int steps = 10;
    PopUpMenu menu;
    for (int hidden = 1; hidden <= steps; ++hidden)
        menu.Add(std::to_wstring(100 - hidden * 100 / steps) + L"%");
    const auto now = int16_t((1 - get_tracing_paper_opacity()) * steps + 0.5f);
    if (now > 0)
        menu.Check(now);
    if (const int16_t chosen = menu.Choose(place, now))
        set_tracing_paper_opacity(1 - float(chosen) / steps);
}

std::wstring get_proof_profile_name()
{
    CMProfile profile;
    return profile.OpenFromFile(get_proofing_profile_path()) ? profile.GetName() : std::wstring();
}

void choose_colour_management(Point place)
{
    constexpr const char* commands[] = {"MenuPreferences|Color_Management", "MenuCanvas|CM_AssignProfile",
                                        "MenuCanvas|CM_ConvertProfile"};
    constexpr int16_t first_command = 3;
    PopUpMenu menu;
    menu.Add(get_proof_profile_name());
    menu.Check(1, colours_of(*current_document()).IsProofing());
    menu.AddLine();
    for (const char* const command : commands)
        menu.AddCommand(command);
    const int16_t chosen = menu.Choose(place);
    if (chosen == 1)
        toggle_color_proofing();
    else if (chosen >= first_command)
        ExecuteCommandByKey(commands[chosen - first_command]);
}

void prove_colours()
{
    toggle_color_proofing();
    tell_document_changed(*current_document());
}

int drawing_mode(canvas& document)
{
    return frisket_draw_mode(document);
}

void choose_drawing_mode(Point place)
{
    canvas& document = *current_document();
    PopUpMenu menu;
    for (const char* const mode : {"ToolMenus|Draw_Anywhere", "ToolMenus|Draw_Outside", "ToolMenus|Draw_Inside"})
        menu.Add(lookup_menu_string(mode));
    if (!picture_has_selection(&document))
        for (const int16_t mode : {2, 3})
            DisableItem(menu.GetHandle(), mode);
    const auto now = int16_t(drawing_mode(document) + 1);
    menu.Check(now);
    if (const int16_t chosen = menu.Choose(place, now))
        set_and_record_frisket_draw_mode(chosen - 1);
}

constexpr DocumentButton beside_picture[] = {
    {.icons = {"TracingPaper", "TracingPaper"},
     .help_ids = {1, 1},
     .click =
         [] {
             if (tracing_paper_available())
                 toggle_tracing_paper(!tracing_paper_shown());
             else
                 message_box_by_key("Nothing To Trace");
         },
     .state = [](canvas& document) { return int(tracing_paper_shown(&document)); },
     .menu = choose_tracing_opacity},
    {.icons = {"Grid", "Grid"},
     .help_ids = {2, 2},
     .click = toggle_grid,
     .state = [](canvas&) { return int(grid_is_shown() && !current_grid().perspective); }},
    {.icons = {"ColorManagement", "ColorManagement"},
     .help_ids = {3, 3},
     .click = prove_colours,
     .state = [](canvas& document) { return int(colours_of(document).IsProofing()); },
     .menu = choose_colour_management,
     .help =
         [](canvas& document) {
             return colours_of(document).IsProofing() ? get_proof_profile_name() : std::wstring();
         }},
    {.icons = {"Impasto", "Impasto"},
     .help_ids = {4, 4},
     .click = toggle_impasto_display,
     .state = [](canvas& document) { return int(document.impasto_display); }},
};
constexpr DocumentButton below_picture[] = {
    {.icons = {"DrawAnywhere", "DrawOutside", "DrawInside"},
     .help_ids = {5, 6, 7},
     .state = drawing_mode,
     .menu = choose_drawing_mode},
    {.icons = {"Navigator"}, .help_ids = {8}, .click = show_navigator, .state = [](canvas&) { return 0; }},
};

} // namespace

std::span<const DocumentButton> buttons_beside_picture()
{
    return beside_picture;
}

std::span<const DocumentButton> buttons_below_picture()
{
    return below_picture;
}

void DbryDocCustomControl::CreateNative()
{
    register_control_class();
    CreateChild(control_class, 0);
    SetWindowLong(m_native, control_slot, intptr_t(this));
}

void DbryDocSeparator::Paint(Graphics& graphics, const RECT& place)
{
    graphics.FillRect(place, theme::border);
}

canvas& DbryDocButton::Document() const
{
    return *const_cast<DbryDocButton*>(this)->GetDocWindow()->GetEditArea().GetPicture();
}

bool DbryDocButton::IsInside(POINT point) const
{
    return point.x >= 0 && point.y >= 0 && point.x < GetRect().GetWidth() && point.y < GetRect().GetHeight();
}

void DbryDocButton::Paint(Graphics& graphics, const RECT& place)
{
    const int state = m_shown_state = m_button.state(Document());
    const bool on = state != 0;
    graphics.FillRect(place, on ? theme::accent : theme::face);
    draw_icon(graphics, m_button.icons[state], place, on ? IconLook::OnAccent : IconLook::Plain);
}

void DbryDocButton::UpdateState()
{
    if (m_button.state(Document()) != m_shown_state)
        Invalidate();
}

void DbryDocButton::Press(POINT point)
{
    m_pressed = m_button.menu != nullptr;
    if (!m_button.menu)
        Click();
    else if (!m_button.click)
        Hold(point);
}

void DbryDocButton::Hold(POINT point)
{
    if (!m_pressed || !IsInside(point))
        return;
    m_pressed = false;
    ReleaseCapture();
    ClientToScreen(m_native, &point);
    m_button.menu({int16_t(point.y + 1), int16_t(point.x - 1)});
    Invalidate();
}

void DbryDocButton::Release(POINT point)
{
    if (std::exchange(m_pressed, false) && IsInside(point) && !tip_bounced())
        Click();
}

void DbryDocButton::Click()
{
    m_button.click();
    Invalidate();
}

int DbryDocButton::GetHelpId() const
{
    return m_button.help_ids[m_button.state(Document())];
}

std::wstring DbryDocButton::GetHelpText() const
{
    const std::wstring text = m_button.help ? m_button.help(Document()) : std::wstring();
    return text.empty() ? DbryView::GetHelpText() : text;
}
