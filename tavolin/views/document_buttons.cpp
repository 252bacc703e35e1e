#include "tavolin/views/document_buttons.h"

#include "platform/drawing/context.h"
#include "platform/drawing/theme.h"
#include "platform/not_built.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/window.h"
#include "tavolin/cloning/clone_source.h"
#include "tavolin/document/canvas.h"
#include "tavolin/interface/icons.h"
#include "tavolin/views/navigator.h"
#include "tavolin/views/tracing_paper.h"

namespace
{

constexpr wchar_t control_class[] = L"DauberyDocControl";
constexpr int control_slot = 0; // of the native window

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
        SetCapture(window);
        run_if_built([&] { control->Press(message_point(lparam)); });
        return 0;
    case WM_MOUSEMOVE:
        if (GetCapture() == window)
            control->Drag(message_point(lparam));
        return 0;
    case WM_LBUTTONUP:
        if (GetCapture() == window) {
            ReleaseCapture();
            control->Release();
        }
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

bool impasto_is_shown()
{
    const canvas* const document = current_document();
    return document && document->impasto_display;
}

constexpr DocumentCommand commands[] = {
    {"TracingPaper", 1, [] { toggle_tracing_paper(!tracing_paper_on()); }, [] { return tracing_paper_on(); }},
    {"Impasto", 4, toggle_impasto_display, impasto_is_shown},
    {"Navigator", 8, show_navigator, [] { return false; }},
};

} // namespace

std::span<const DocumentCommand> document_commands()
{
    return commands;
}

void DbryDocCustomControl::CreateNative()
{
    register_control_class();
    CreateChild(control_class, 0);
    SetWindowLong(m_native, control_slot, intptr_t(this));
}

void DbryDocButton::Paint(Graphics& graphics, const RECT& place)
{
    const bool on = m_command.is_on();
    graphics.FillRect(place, on ? theme::accent : theme::face);
    draw_icon(graphics, m_command.icon, place, on ? IconLook::OnAccent : IconLook::Plain);
}

void DbryDocButton::Press(POINT)
{
    m_command.run();
    Invalidate();
}
