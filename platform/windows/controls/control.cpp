#include "platform/windows/controls/control.h"

#include "platform/windows/services.h"

#include <cmath>

RECT Control::Client() const
{
    RECT client{};
    GetClientRect(m_window, &client);
    return client;
}

const NativeFont& Control::Font() const
{
    return m_font ? *m_font : *GetStockFont(DEFAULT_GUI_FONT);
}

int Control::LineHeight() const
{
    const FontMetrics metrics = text_metrics(Font());
    return int(std::ceil(metrics.ascent + metrics.descent));
}

void Control::Report(int event) const
{
    SendMessage(GetParent(m_window), WM_COMMAND, pack_words(GetDlgCtrlID(m_window), event), LPARAM(m_window));
}

void Control::TakeFocus() const
{
    if (!(GetWindowLong(m_window, GWL_EXSTYLE) & WS_EX_NOACTIVATE))
        SetFocus(m_window);
}

// The parent chooses the ground and the colours of the text.
void Control::PaintWindow()
{
    PAINTSTRUCT paint;
    const HDC context = BeginPaint(m_window, &paint);
    if (!context)
        return;
    SelectFont(context, m_font);
    const RECT client = Client();
    const auto ground = HBRUSH(SendMessage(GetParent(m_window), ColourMessage(), WPARAM(context), LPARAM(m_window)));
    if (!(GetWindowLong(m_window, GWL_EXSTYLE) & WS_EX_TRANSPARENT))
        FillRect(context, &client, ground ? ground : GetSysColorBrush(COLOR_BTNFACE));
    Paint(context, client);
    EndPaint(m_window, &paint);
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
        m_font = HFONT(w);
        Redraw();
        return 0;
    case WM_GETFONT:
        return LRESULT(m_font);
    case WM_ENABLE:
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
        Redraw();
        return 0;
    case WM_SETTEXT:
        DefWindowProc(m_window, message, w, l);
        Redraw();
        return 1;
    case WM_MOUSEMOVE:
        if (!m_hot) {
            m_hot = true;
            TrackMouseEvent(m_window, TME_LEAVE);
            Redraw();
        }
        return 0;
    case WM_MOUSELEAVE:
        m_hot = false;
        Redraw();
        return 0;
    default:
        return DefWindowProc(m_window, message, w, l);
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
