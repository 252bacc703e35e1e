#include "platform/windows/controls/control.h"

#include "platform/windows/services.h"

#include <cmath>

RECT Control::Client() const
{
    RECT client{};
    GetClientRect(window, &client);
    return client;
}

const NativeFont& Control::Font() const
{
    return font ? *font : *GetStockFont(DEFAULT_GUI_FONT);
}

int Control::LineHeight() const
{
    const FontMetrics metrics = text_metrics(Font());
    return int(std::ceil(metrics.ascent + metrics.descent));
}

void Control::Report(int event) const
{
    SendMessage(GetParent(window), WM_COMMAND, pack_words(GetDlgCtrlID(window), event), LPARAM(window));
}

void Control::TakeFocus() const
{
    if (!(GetWindowLong(window, GWL_EXSTYLE) & WS_EX_NOACTIVATE))
        SetFocus(window);
}

// The parent chooses the ground and the colours of the text.
void Control::PaintWindow()
{
    PAINTSTRUCT paint;
    const HDC context = BeginPaint(window, &paint);
    if (!context)
        return;
    SelectFont(context, font);
    const RECT client = Client();
    const auto ground = HBRUSH(SendMessage(GetParent(window), ColourMessage(), WPARAM(context), LPARAM(window)));
    if (!(GetWindowLong(window, GWL_EXSTYLE) & WS_EX_TRANSPARENT))
        FillRect(context, &client, ground ? ground : GetSysColorBrush(COLOR_BTNFACE));
    Paint(context, client);
    EndPaint(window, &paint);
}

LRESULT Control::Handle(UINT message, WPARAM w, LPARAM l)
{
    switch (message) {
    case WM_PAINT:
        PaintWindow();
        return 0;
    case WM_ERASEBKGND:
        return 1;
    case WM_NCCALCSIZE: // controls draw their edges and scroll bars themselves
    case WM_NCPAINT:
        return 0;
    case WM_SETFONT:
        font = HFONT(w);
        Redraw();
        return 0;
    case WM_GETFONT:
        return LRESULT(font);
    case WM_ENABLE:
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
        Redraw();
        return 0;
    case WM_SETTEXT:
        DefWindowProc(window, message, w, l);
        Redraw();
        return 1;
    case WM_MOUSEMOVE:
        if (!hot) {
            hot = true;
            TrackMouseEvent(window, TME_LEAVE);
            Redraw();
        }
        return 0;
    case WM_MOUSELEAVE:
        hot = false;
        Redraw();
        return 0;
    default:
        return DefWindowProc(window, message, w, l);
    }
}

void register_control_class(const wchar_t* name, WNDPROC procedure, const wchar_t* cursor)
{
    WindowClass description;
    description.name = name;
    description.procedure = procedure;
    description.style = CS_DBLCLKS;
    if (cursor)
        description.cursor = LoadCursor(nullptr, cursor);
    RegisterClass(description);
}
