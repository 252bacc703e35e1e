#include "platform/windows/controls/control.h"

#include <algorithm>

namespace
{
class Trackbar : public Control
{
public:
    explicit Trackbar(HWND window) : Control(window) {}

    LRESULT Handle(UINT message, WPARAM w, LPARAM l) override
    {
        switch (message) {
        case WM_LBUTTONDOWN:
        case WM_LBUTTONDBLCLK:
            TakeFocus();
            SetCapture(m_window);
            m_dragging = true;
            TakeHold(message_point(l));
            Drag(message_point(l));
            return 0;
        case WM_MOUSEMOVE:
            if (!m_dragging)
                break;
            Drag(message_point(l));
            return 0;
        case WM_LBUTTONUP:
            if (!m_dragging)
                return 0;
            ReleaseCapture(); // ends the drag
            return 0;
        case WM_CAPTURECHANGED:
            if (std::exchange(m_dragging, false)) {
                Redraw();
                Send(TB_THUMBPOSITION);
                Send(TB_ENDTRACK);
            }
            return 0;
        case WM_KEYDOWN:
            return PressKey(int(w)) ? 0 : Control::Handle(message, w, l);
        case WM_MOUSEWHEEL:
            Step(int16_t(high_word(w)) > 0 ? m_line : -m_line, int16_t(high_word(w)) > 0 ? TB_LINEDOWN : TB_LINEUP);
            Send(TB_ENDTRACK);
            return 0;
        case WM_GETDLGCODE:
            return DLGC_WANTARROWS;
        default:
            return HandleOwn(message, w, l);
        }
        return Control::Handle(message, w, l);
    }

protected:
    void Paint(HDC context, const RECT& client) override
    {
        if (Ask(context, CDDS_PREPAINT, 0, client) == CDRF_NOTIFYITEMDRAW)
            Ask(context, CDDS_ITEMPREPAINT, TBCD_CHANNEL, client);
        const SliderState state{Share(m_position), Vertical(), !Enabled(), m_dragging, Focused()};
        PaintTicks(context, client);
        draw_slider(*context, client, state);
    }

private:
    LRESULT HandleOwn(UINT message, WPARAM w, LPARAM l)
    {
        switch (message) {
        case TBM_GETPOS:
            return m_position;
        case TBM_SETPOS:
            m_position = std::clamp(int(l), m_minimum, m_maximum);
            break;
        case TBM_SETRANGEMIN:
            m_minimum = int(l);
            m_maximum = std::max(m_minimum, m_maximum);
            m_position = std::max(m_position, m_minimum);
            break;
        case TBM_SETRANGEMAX:
            m_maximum = int(l);
            m_minimum = std::min(m_minimum, m_maximum);
            m_position = std::min(m_position, m_maximum);
            break;
        case TBM_SETPAGESIZE:
            return std::exchange(m_page, std::max(1, int(l)));
        case TBM_SETTIC:
            m_ticks.push_back(int(l));
            break;
        default:
            return Control::Handle(message, w, l);
        }
        if (w || message == TBM_SETTIC)
            Redraw();
        return 1;
    }

    bool Vertical() const { return Style() & TBS_VERT; }

    float Share(int value) const
    {
        return m_maximum > m_minimum ? float(value - m_minimum) / float(m_maximum - m_minimum) : 0;
    }

    // Half a knob is left at both ends.
    int Margin() const { return theme::scaled(6); }

    LRESULT Ask(HDC context, uint32_t stage, uintptr_t item, const RECT& place) const
    {
        NMCUSTOMDRAW notice{
            {m_window, uintptr_t(GetDlgCtrlID(m_window)), NM_CUSTOMDRAW}, stage, context, place, item, 0};
        return SendMessage(GetParent(m_window), WM_NOTIFY, notice.header.id, LPARAM(&notice));
    }

    void PaintTicks(HDC context, const RECT& client) const
    {
        if (Style() & TBS_NOTICKS || Vertical())
            return;
        const int length = client.right - 2 * Margin();
        const bool above = Style() & TBS_TOP;
        const int middle = client.bottom / 2, gap = theme::scaled(8), size = theme::scaled(3);
        const int top = above ? middle - gap - size : middle + gap;
        std::vector<int> marks = m_ticks;
        marks.insert(marks.end(), {m_minimum, m_maximum});
        for (const int mark : marks) {
            const int x = Margin() + int(std::lround(Share(mark) * float(length)));
            context->FillRect({x, top, x + 1, top + size}, theme::border);
        }
    }

    void Send(int code) const
    {
        const bool with_position = code == TB_THUMBTRACK || code == TB_THUMBPOSITION;
        SendMessage(GetParent(m_window), Vertical() ? WM_VSCROLL : WM_HSCROLL,
                    pack_words(code, with_position ? m_position : 0), LPARAM(m_window));
    }

    float Along(POINT point) const
    {
        return float(Vertical() ? Client().bottom - Margin() - point.y : point.x - Margin());
    }

    void TakeHold(POINT point)
    {
        const RECT client = Client();
        const int length = (Vertical() ? client.bottom : client.right) - 2 * Margin();
        m_drag = KnobDrag(Share(m_position), Along(point), float(length), float(Margin()));
        m_before = m_position;
    }

    void Drag(POINT point)
    {
        const std::optional<float> share = m_drag.PositionAt(Along(point));
        const int now = share ? m_minimum + int(std::lround(*share * float(m_maximum - m_minimum))) : m_before;
        Redraw();
        if (now == m_position)
            return;
        m_position = now;
        Send(TB_THUMBTRACK);
    }

    void Step(int way, int code)
    {
        m_position = std::clamp(m_position + way, m_minimum, m_maximum);
        Redraw();
        Send(code);
    }

    bool PressKey(int key)
    {
        switch (key) {
        case VK_LEFT:
        case VK_DOWN:
            Step(-m_line, TB_LINEUP);
            break;
        case VK_RIGHT:
        case VK_UP:
            Step(m_line, TB_LINEDOWN);
            break;
        case VK_PAGEUP:
            Step(m_page, TB_PAGEDOWN);
            break;
        case VK_PAGEDOWN:
            Step(-m_page, TB_PAGEUP);
            break;
        case VK_HOME:
            Step(m_minimum - m_maximum, TB_TOP);
            break;
        case VK_END:
            Step(m_maximum - m_minimum, TB_BOTTOM);
            break;
        default:
            return false;
        }
        Send(TB_ENDTRACK);
        return true;
    }

    int m_minimum = 0, m_maximum = 100, m_position = 0;
    int m_page = 20;
    int m_line = 1;
    std::vector<int> m_ticks;
    bool m_dragging = false;
    KnobDrag m_drag;
    int m_before = 0; // the drag
};
} // namespace

void register_trackbar()
{
    register_control<Trackbar>(L"msctls_trackbar32");
}
