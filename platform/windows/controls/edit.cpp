#include "platform/windows/controls/control.h"
#include "platform/windows/controls/line_editor.h"
#include "platform/windows/services.h"

#include <algorithm>

namespace
{
constexpr uintptr_t blink_timer = 0x7001;
constexpr UINT blink_time = 530;

class Edit : public Control
{
public:
    explicit Edit(HWND window) : Control(window) { m_editor.SetText(Text()); }

    LRESULT Handle(UINT message, WPARAM w, LPARAM l) override
    {
        switch (message) {
        case WM_SETTEXT:
            DefWindowProc(m_window, message, w, l);
            if (m_editor.Text() != Text()) {
                m_editor.SetText(Text());
                m_scroll = 0;
                Changed();
            }
            return 1;
        case WM_SETFOCUS:
        case WM_KILLFOCUS:
            Blink(message == WM_SETFOCUS);
            Report(message == WM_SETFOCUS ? EN_SETFOCUS : EN_KILLFOCUS);
            return 0;
        case WM_TIMER:
            if (w == blink_timer) {
                m_caret_shown = !m_caret_shown;
                Redraw();
            }
            return 0;
        case WM_GETDLGCODE:
            return DLGC_WANTARROWS | DLGC_WANTCHARS | DLGC_HASSETSEL;
        case WM_LBUTTONDOWN:
            SetCapture(m_window);
            SetFocus(m_window);
            MoveCaret(message_point(l), GetKeyState(VK_SHIFT) & 0x8000);
            return 0;
        case WM_LBUTTONDBLCLK:
            m_editor.SelectWord(CharacterAt(message_point(l)));
            ShowCaret();
            return 0;
        case WM_MOUSEMOVE:
            if (GetCapture() == m_window)
                MoveCaret(message_point(l), true);
            return 0;
        case WM_MOUSELEAVE:
            return 0;
        case WM_LBUTTONUP:
            if (GetCapture() == m_window)
                ReleaseCapture();
            return 0;
        case WM_KEYDOWN:
            return PressKey(int(w)) ? 0 : Control::Handle(message, w, l);
        case WM_CHAR:
            if (w >= ' ')
                Replace(std::wstring(1, wchar_t(w)));
            return 0;
        case WM_CUT:
        case WM_COPY:
            if (m_editor.HasSelection())
                set_clipboard_text(m_editor.Selected());
            if (message == WM_CUT)
                Replace({});
            return 0;
        case WM_PASTE:
            Replace(clipboard_text());
            return 0;
        case WM_CLEAR:
            Replace({});
            return 0;
        case WM_UNDO:
        case EM_UNDO:
            return Do([this] { m_editor.Undo(); });
        default:
            return HandleOwn(message, w, l);
        }
    }

protected:
    UINT ColourMessage() const override { return ReadOnly() ? WM_CTLCOLORSTATIC : WM_CTLCOLOREDIT; }

    void Paint(HDC context, const RECT& client) override
    {
        const RECT inside = TextArea();
        if (Framed()) {
            const auto around = HBRUSH(SendMessage(GetParent(m_window), WM_CTLCOLORBTN, 0, LPARAM(m_window)));
            FillRect(context, &client, around ? around : GetSysColorBrush(COLOR_BTNFACE)); // behind the round corners
            draw_field(*context, client, {.disabled = !Enabled(), .focused = Focused()});
        }
        context->Save();
        context->Clip(inside);
        const FontMetrics metrics = text_metrics(Font());
        const float height = metrics.ascent + metrics.descent;
        const float top = float(inside.top + inside.bottom) / 2 - height / 2;
        const int left = TextLeft();
        const uint32_t colour = Enabled() ? argb_from_colorref(context->text_colour) : theme::disabled_text;
        context->DrawString(m_editor.Text(), float(left), top + metrics.ascent, colour);
        if (m_editor.HasSelection() && Focused()) {
            const RECT chosen{left + WidthTo(m_editor.SelectionStart()), int(top),
                              left + WidthTo(m_editor.SelectionEnd()), int(top + height + 1)};
            context->FillRect(chosen, theme::accent);
            context->Clip(chosen);
            context->DrawString(m_editor.Text(), float(left), top + metrics.ascent, theme::accent_text);
        }
        context->Restore();
        if (Focused() && m_caret_shown && Enabled()) {
            const int x = left + WidthTo(m_editor.Caret());
            context->FillRect({x, int(top), x + theme::scaled(1), int(top + height + 1)}, colour);
        }
    }

private:
    bool ReadOnly() const { return Style() & ES_READONLY; }
    bool Framed() const { return GetWindowLong(m_window, GWL_EXSTYLE) & WS_EX_CLIENTEDGE; }

    LRESULT HandleOwn(UINT message, WPARAM w, LPARAM l)
    {
        switch (message) {
        case EM_SETSEL:
            m_editor.Select(size_t(std::max<intptr_t>(intptr_t(w), 0)), l < 0 ? m_editor.Text().size() : size_t(l));
            Redraw();
            return 0;
        case EM_GETSEL:
            return LRESULT(pack_words(int(m_editor.SelectionStart()), int(m_editor.SelectionEnd())));
        case EM_SCROLLCARET:
            ShowCaret();
            return 0;
        case EM_REPLACESEL:
            Replace(reinterpret_cast<const wchar_t*>(l));
            return 0;
        default:
            return Control::Handle(message, w, l);
        }
    }

    RECT TextArea() const
    {
        const RECT client = Client();
        int side = theme::scaled(Framed() ? 4 : 1);
        if (WidthTo(m_editor.Text().size()) > client.right - 2 * side)
            side = theme::scaled(1); // a narrow field shows as much as it can
        return {side, 1, std::max(side, client.right - side), client.bottom - 1};
    }

    int WidthTo(size_t character) const { return measure_text(m_editor.Text().substr(0, character), Font()).cx; }

    // Where the text begins: by its alignment while it fits, else scrolled.
    int TextLeft() const
    {
        const RECT inside = TextArea();
        const int room = inside.right - inside.left - WidthTo(m_editor.Text().size());
        if (room <= 1)
            return inside.left - m_scroll;
        if (Style() & ES_RIGHT)
            return inside.left + room - 1;
        return Style() & ES_CENTER ? inside.left + room / 2 : inside.left;
    }

    size_t CharacterAt(POINT point) const
    {
        const int left = TextLeft();
        size_t at = 0;
        while (at < m_editor.Text().size() && left + (WidthTo(at) + WidthTo(at + 1)) / 2 < point.x)
            ++at;
        return at;
    }

    void MoveCaret(POINT point, bool extend)
    {
        m_editor.MoveTo(CharacterAt(point), extend);
        ShowCaret();
    }

    void ShowCaret()
    {
        const RECT inside = TextArea();
        const int width = inside.right - inside.left - 2, caret = WidthTo(m_editor.Caret());
        const int longest = std::max(0, WidthTo(m_editor.Text().size()) - width);
        m_scroll = std::clamp(std::clamp(m_scroll, caret - width, caret), 0, longest);
        m_caret_shown = true;
        Redraw();
    }

    void Blink(bool focused)
    {
        m_caret_shown = focused;
        if (focused)
            SetTimer(m_window, blink_timer, blink_time, nullptr);
        else
            KillTimer(m_window, blink_timer);
        Redraw();
    }

    void Changed()
    {
        ShowCaret();
        Report(EN_CHANGE);
    }

    // Runs a change of the text, unless it is only to be read.
    template <class Change>
    LRESULT Do(Change change)
    {
        if (ReadOnly())
            return 0;
        const std::wstring before = m_editor.Text();
        change();
        if (m_editor.Text() != before) {
            DefWindowProc(m_window, WM_SETTEXT, 0, LPARAM(m_editor.Text().c_str()));
            Changed();
        } else {
            ShowCaret();
        }
        return 1;
    }

    void Replace(const std::wstring& piece)
    {
        Do([&] { m_editor.Insert(piece); });
    }

    bool PressKey(int key)
    {
        using Step = LineEditor::Step;
        const bool shift = GetKeyState(VK_SHIFT) & 0x8000, control = GetKeyState(VK_CONTROL) & 0x8000;
        const Step step = control ? Step::Word : Step::Character;
        switch (key) {
        case VK_LEFT:
        case VK_RIGHT:
            m_editor.Move(step, key == VK_RIGHT, shift);
            break;
        case VK_HOME:
        case VK_END:
            m_editor.Move(Step::Line, key == VK_END, shift);
            break;
        case VK_BACKSPACE:
        case VK_DELETE:
            if (key == VK_DELETE && shift)
                SendMessage(m_window, WM_CUT, 0, 0);
            else
                Do([&] { m_editor.Erase(step, key == VK_DELETE); });
            return true;
        case VK_INSERT:
            if (!shift && !control)
                return false;
            SendMessage(m_window, shift ? WM_PASTE : WM_COPY, 0, 0);
            return true;
        default:
            return control && PressShortcut(key, shift);
        }
        ShowCaret();
        return true;
    }

    bool PressShortcut(int key, bool shift)
    {
        constexpr std::pair<int, UINT> shortcuts[] = {{'X', WM_CUT}, {'C', WM_COPY}, {'V', WM_PASTE}, {'Z', WM_UNDO}};
        if (key == 'A') {
            m_editor.Select(0, m_editor.Text().size());
            Redraw();
            return true;
        }
        if (key == 'Y' || (key == 'Z' && shift)) {
            Do([this] { m_editor.Redo(); });
            return true;
        }
        for (const auto& [letter, message] : shortcuts)
            if (key == letter) {
                SendMessage(m_window, message, 0, 0);
                return true;
            }
        return false;
    }

    LineEditor m_editor;
    int m_scroll = 0; // pixels that the text has moved to the left
    bool m_caret_shown = false;
};
} // namespace

void register_edit()
{
    register_control<Edit>(L"Edit", IDC_IBEAM);
}
