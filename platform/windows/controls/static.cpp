#include "platform/windows/controls/control.h"

namespace
{
class Static : public Control
{
public:
    explicit Static(HWND window) : Control(window) {}

    LRESULT Handle(UINT message, WPARAM w, LPARAM l) override
    {
        switch (message) {
        case WM_NCHITTEST: {
            // A label lets the mouse through unless somebody listens to it.
            const bool listened_to =
                Style() & SS_NOTIFY || GetWindowLong(m_window, GWL_WNDPROC) != intptr_t(control_procedure<Static>);
            return listened_to && !(Style() & SS_ETCHEDFRAME) ? int(HTCLIENT) : int(HTTRANSPARENT);
        }
        case WM_LBUTTONUP:
            if (Style() & SS_NOTIFY)
                Report(BN_CLICKED);
            return 0;
        case WM_GETDLGCODE:
            return DLGC_STATIC;
        case WM_MOUSEMOVE:
        case WM_MOUSELEAVE:
            return 0;
        case STM_SETIMAGE: {
            const LRESULT before = LRESULT(m_picture);
            m_picture = w == IMAGE_ICON ? static_cast<NativeBitmap*>(HICON(l)) : HBITMAP(l);
            Redraw();
            return before;
        }
        case STM_GETIMAGE:
            return LRESULT(m_picture);
        default:
            return Control::Handle(message, w, l);
        }
    }

protected:
    UINT ColourMessage() const override { return WM_CTLCOLORSTATIC; }

    void Paint(HDC context, const RECT& client) override
    {
        const uint32_t style = Style();
        if (style & SS_OWNERDRAW) {
            DRAWITEMSTRUCT item{};
            item.type = ODT_STATIC;
            item.id = UINT(GetDlgCtrlID(m_window));
            item.action = ODA_DRAWENTIRE;
            item.window = m_window;
            item.context = context;
            item.place = client;
            SendMessage(GetParent(m_window), WM_DRAWITEM, item.id, LPARAM(&item));
        } else if (style & SS_ETCHEDFRAME) {
            context->FrameRect(client, theme::soft_border);
        } else if (m_picture) {
            context->DrawBitmap(*m_picture, 0, 0);
        } else {
            PaintText(context, client, style);
        }
    }

private:
    void PaintText(HDC context, const RECT& client, uint32_t style)
    {
        TextLayout layout;
        layout.horizontal = style & SS_CENTER ? Align::Centre : style & SS_RIGHT ? Align::Far : Align::Near;
        layout.ellipsis = style & SS_ENDELLIPSIS;
        layout.wrap = !(style & (SS_LEFTNOWORDWRAP | SS_ENDELLIPSIS));
        layout.mnemonic = true;
        const uint32_t colour = Enabled() ? argb_from_colorref(context->text_colour) : theme::disabled_text;
        context->DrawString(Text(), {0, 0, float(client.right), float(client.bottom)}, colour, layout);
    }

    const NativeBitmap* m_picture = nullptr; // not owned
};
} // namespace

void register_static()
{
    register_control<Static>(L"Static");
}
