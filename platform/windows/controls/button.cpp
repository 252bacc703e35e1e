#include "platform/windows/controls/control.h"

#include <algorithm>

namespace
{
class Button : public Control
{
public:
    explicit Button(HWND window) : Control(window) {}

    LRESULT Handle(UINT message, WPARAM w, LPARAM l) override
    {
        switch (message) {
        case WM_LBUTTONDOWN:
        case WM_LBUTTONDBLCLK:
            if (Type() == BS_GROUPBOX)
                return 0;
            SetCapture(m_window);
            TakeFocus();
            Press(true);
            return 0;
        case WM_MOUSEMOVE:
            Control::Handle(message, w, l);
            if (GetCapture() == m_window)
                Press(contains(Client(), message_point(l)));
            return 0;
        case WM_LBUTTONUP: {
            const bool clicked = m_pressed && GetCapture() == m_window && !tip_bounced();
            if (GetCapture() == m_window)
                ReleaseCapture();
            Press(false);
            if (clicked)
                Click();
            return 0;
        }
        case WM_CAPTURECHANGED:
            Press(false);
            return 0;
        case WM_KEYDOWN:
            if (w == VK_SPACE && !(l & KEY_REPEATS))
                Press(true);
            return 0;
        case WM_KEYUP:
            if (w == VK_SPACE && m_pressed) {
                Press(false);
                Click();
            }
            return 0;
        case WM_KILLFOCUS:
            Press(false);
            break;
        case WM_GETDLGCODE:
            return DialogCode();
        case WM_NCHITTEST:
            if (Type() == BS_GROUPBOX)
                return HTTRANSPARENT;
            break;
        case BM_CLICK:
            Click();
            return 0;
        case BM_GETCHECK:
            return m_check;
        case BM_SETCHECK:
            SetCheck(int(w));
            return 0;
        case BM_GETSTATE:
            return m_check | (m_pressed ? BST_PUSHED : 0);
        case BM_SETSTATE:
            Press(w);
            return 0;
        case BM_SETIMAGE: {
            const LRESULT before = LRESULT(m_picture);
            m_picture = w == IMAGE_ICON ? static_cast<NativeBitmap*>(HICON(l)) : HBITMAP(l);
            Redraw();
            return before;
        }
        default:
            break;
        }
        return Control::Handle(message, w, l);
    }

protected:
    void Paint(HDC context, const RECT& client) override
    {
        const PartState state{!Enabled(), m_pressed || (PushLike() && m_check),
                              Hot(),      m_check == BST_CHECKED,
                              Focused(),  Type() == BS_DEFPUSHBUTTON};
        if (Type() == BS_OWNERDRAW)
            PaintByOwner(context, client, ODA_DRAWENTIRE);
        else if (Type() == BS_GROUPBOX)
            draw_group_frame(*context, client, Text());
        else if (m_picture)
            PaintPicture(context, client, state);
        else if (PushLike() || Type() == BS_PUSHBUTTON || Type() == BS_DEFPUSHBUTTON)
            draw_push_button(*context, client, Text(), state);
        else if (Type() == BS_RADIOBUTTON || Type() == BS_AUTORADIOBUTTON)
            draw_radio_button(*context, client, Text(), state);
        else
            draw_check_box(*context, client, Text(), state);
    }

private:
    uint32_t Type() const { return Style() & BS_TYPEMASK; }
    bool PushLike() const { return Style() & BS_PUSHLIKE; }

    void PaintPicture(HDC context, const RECT& client, const PartState& state)
    {
        draw_button_frame(*context, client, state);
        context->DrawBitmap(*m_picture, float((client.right - m_picture->Width()) / 2),
                            float((client.bottom - m_picture->Height()) / 2), state.disabled ? 0.4f : 1.0f);
    }

    void PaintByOwner(HDC context, const RECT& client, uint32_t action)
    {
        DRAWITEMSTRUCT item{};
        item.type = ODT_BUTTON;
        item.id = UINT(GetDlgCtrlID(m_window));
        item.action = action;
        item.state = (m_pressed ? ODS_SELECTED : 0u) | (Enabled() ? 0u : ODS_DISABLED) | (Focused() ? ODS_FOCUS : 0u);
        item.window = m_window;
        item.context = context;
        item.place = client;
        SendMessage(GetParent(m_window), WM_DRAWITEM, item.id, LPARAM(&item));
    }

    void Press(bool press)
    {
        if (m_pressed == press)
            return;
        m_pressed = press;
        Redraw();
    }

    void SetCheck(int state)
    {
        if (m_check == state)
            return;
        m_check = state;
        Redraw();
    }

    void Click()
    {
        if (Type() == BS_AUTOCHECKBOX)
            SetCheck(m_check == BST_CHECKED ? BST_UNCHECKED : BST_CHECKED);
        else if (Type() == BS_AUTORADIOBUTTON)
            ChooseInGroup();
        Report(BN_CLICKED); // may destroy the button
    }

    // A group runs from one WS_GROUP to the next; windows made later lie above.
    void ChooseInGroup()
    {
        const auto starts_group = [](HWND other) { return GetWindowLong(other, GWL_STYLE) & WS_GROUP; };
        HWND first = m_window;
        while (!starts_group(first) && GetWindow(first, GW_HWNDNEXT))
            first = GetWindow(first, GW_HWNDNEXT);
        for (HWND other = first; other; other = GetWindow(other, GW_HWNDPREV)) {
            if (other != first && starts_group(other))
                break;
            if (SendMessage(other, WM_GETDLGCODE, 0, 0) & DLGC_RADIOBUTTON)
                SendMessage(other, BM_SETCHECK, other == m_window ? BST_CHECKED : BST_UNCHECKED, 0);
        }
        SetCheck(BST_CHECKED);
    }

    int DialogCode() const
    {
        switch (Type()) {
        case BS_GROUPBOX:
            return DLGC_STATIC;
        case BS_DEFPUSHBUTTON:
            return DLGC_BUTTON | DLGC_DEFPUSHBUTTON;
        case BS_RADIOBUTTON:
        case BS_AUTORADIOBUTTON:
            return DLGC_BUTTON | DLGC_RADIOBUTTON;
        default:
            return DLGC_BUTTON;
        }
    }

    bool m_pressed = false;
    int m_check = BST_UNCHECKED;
    const NativeBitmap* m_picture = nullptr; // not owned
};
} // namespace

void register_button()
{
    register_control<Button>(L"Button");
}
