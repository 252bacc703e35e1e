#include "platform/drawing/context.h"
#include "platform/drawing/theme.h"
#include "platform/screen/answers.h"
#include "platform/screen/back_end.h"
#include "platform/toolbox/text.h"
#include "platform/windows/dialogs/dialog_window.h"
#include "platform/windows/input.h"

#include <algorithm>
#include <span>

namespace
{
struct AnswerButton {
    int id;
    const wchar_t* text;
};

constexpr AnswerButton ok[] = {{IDOK, L"OK"}};
constexpr AnswerButton ok_cancel[] = {{IDOK, L"OK"}, {IDCANCEL, L"Cancel"}};
constexpr AnswerButton yes_no[] = {{IDYES, L"&Yes"}, {IDNO, L"&No"}};
constexpr AnswerButton yes_no_cancel[] = {{IDYES, L"&Yes"}, {IDNO, L"&No"}, {IDCANCEL, L"Cancel"}};
constexpr AnswerButton retry_cancel[] = {{IDRETRY, L"&Retry"}, {IDCANCEL, L"Cancel"}};

std::span<const AnswerButton> buttons_of(UINT form)
{
    switch (form & MB_TYPEMASK) {
    case MB_OKCANCEL:
        return ok_cancel;
    case MB_YESNO:
        return yes_no;
    case MB_YESNOCANCEL:
        return yes_no_cancel;
    case MB_RETRYCANCEL:
        return retry_cancel;
    default:
        return ok;
    }
}

size_t default_button_of(UINT form, size_t count)
{
    const size_t wanted = form & MB_DEFBUTTON3 ? 2 : form & MB_DEFBUTTON2 ? 1 : 0;
    return std::min(wanted, count - 1);
}

class MessageDialog : public DialogWindow
{
public:
    MessageDialog(HWND owner, const std::wstring& text, const std::wstring& title, UINT form)
        : DialogWindow(owner, title), m_text(text), m_icon(form & MB_ICONMASK), m_buttons(buttons_of(form))
    {
        const int left = m_margin + (m_icon ? m_icon_size + m_margin : 0);
        SIZE extent = TextExtent(left);
        const int room = screen_size().cy - GetSystemMetrics(SM_CYCAPTION) - m_button_height - 4 * m_margin;
        m_scrolls = extent.cy > room;
        if (m_scrolls)
            extent = AddLines(left, {extent.cx, room});
        const int row = int(m_buttons.size()) * (m_button_width + m_gap) - m_gap;
        const int width = std::max({left + int(extent.cx) + m_margin, row + 2 * m_margin, theme::scaled(300)});
        const int text_height = std::max(int(extent.cy), m_icon ? m_icon_size : 0);
        const int top = m_margin + text_height + m_margin;
        m_text_place = {left, m_margin + (text_height - int(extent.cy)) / 2, width - m_margin, top};
        SetSize({width, top + m_button_height + m_margin});
        AddButtons(width, top, default_button_of(form, m_buttons.size()));
    }

protected:
    void Command(int id, int, HWND) override
    {
        const bool offered = std::any_of(m_buttons.begin(), m_buttons.end(),
                                         [id](const AnswerButton& button) { return button.id == id; });
        if (offered)
            End(id);
        else if (id == IDCANCEL) // by Escape or the close button: OK where there is no more, else No
            End(m_buttons.back().id);
    }

    void Paint(HDC context, const RECT&) override
    {
        if (!m_scrolls)
            context->DrawString(m_text,
                                {float(m_text_place.left), float(m_text_place.top),
                                 float(m_text_place.right - m_text_place.left),
                                 float(m_text_place.bottom - m_text_place.top)},
                                theme::text, {Align::Near, Align::Near, true, false, false});
        if (m_icon)
            PaintIcon(*context);
    }

private:
    // A long text makes the box wider before it makes it very high.
    SIZE TextExtent(int left) const
    {
        const SIZE desktop = screen_size();
        const int widest = std::max(theme::scaled(200), int(desktop.cx) - left - 3 * m_margin);
        SIZE extent{};
        for (int width = theme::scaled(380);; width = width * 3 / 2) {
            extent = measure_text(m_text, *GetStockFont(DEFAULT_GUI_FONT), float(std::min(width, widest)));
            if (extent.cy <= desktop.cy / 3 || width >= widest)
                break;
        }
        return {extent.cx + 1, extent.cy};
    }

    // For a text that the screen has no room for.
    SIZE AddLines(int left, SIZE room)
    {
        const int beside = theme::scaled(theme::scroll_bar_width + 2 * theme::padding) + 2;
        room.cx = std::min(room.cx + beside, screen_size().cx - left - 2 * m_margin);
        const auto lines = wrapped_lines(m_text, *GetStockFont(DEFAULT_GUI_FONT), float(room.cx - beside));
        const HWND list = Add(L"ListBox", L"", LBS_HASSTRINGS | LBS_NOSEL | WS_TABSTOP,
                              {left, m_margin, left + room.cx, m_margin + room.cy}, lines_id);
        for (const std::wstring& line : lines)
            SendMessage(list, LB_ADDSTRING, 0, LPARAM(line.c_str()));
        return room;
    }

    // The first answer stands at the right.
    void AddButtons(int width, int top, size_t chosen)
    {
        int right = width - m_margin;
        for (size_t i = 0; i < m_buttons.size(); ++i) {
            const uint32_t kind = i == chosen ? BS_DEFPUSHBUTTON : BS_PUSHBUTTON;
            const HWND button = Add(L"Button", m_buttons[i].text, kind | WS_TABSTOP,
                                    {right - m_button_width, top, right, top + m_button_height}, m_buttons[i].id);
            if (i == chosen)
                FocusFirst(button);
            right -= m_button_width + m_gap;
        }
    }

    void PaintIcon(Graphics& graphics)
    {
        const float x = float(m_margin), y = float(m_margin), size = float(m_icon_size), middle = x + size / 2;
        const bool warning = m_icon == MB_ICONWARNING;
        const uint32_t colour = m_icon == MB_ICONSTOP ? 0xFFB04A3A : warning ? 0xFFC8922E : theme::accent;
        Path shape;
        if (warning)
            shape.MoveTo(middle, y + 1).LineTo(x + size, y + size - 2).LineTo(x, y + size - 2).Close();
        else
            shape.Ellipse({x, y, size, size});
        graphics.FillPath(shape, colour);
        if (warning)
            graphics.StrokePath(shape, {colour, size / 10, true, {}});
        const wchar_t* sign = m_icon == MB_ICONQUESTION ? L"?" : m_icon == MB_ICONINFORMATION ? L"i" : L"!";
        graphics.SetFont({L"", size * 0.66f, 700, false, false});
        graphics.DrawString(sign, {x, warning ? y + size * 0.1f : y, size, size}, 0xFFFFFFFF,
                            {Align::Centre, Align::Centre, false, false, false});
    }

    static constexpr int lines_id = 100;

    const int m_margin = theme::scaled(16), m_gap = theme::scaled(8), m_icon_size = theme::scaled(32);
    const int m_button_width = theme::scaled(84), m_button_height = theme::scaled(24);
    const std::wstring m_text;
    const uint32_t m_icon;
    const std::span<const AnswerButton> m_buttons;
    RECT m_text_place{};
    bool m_scrolls = false;
};
} // namespace

int MessageBoxW(HWND owner, const std::wstring& text, const std::wstring& title, UINT form)
{
    if (const auto answer = take_queued_answer(Question::Alert, text))
        return answer->number;
    MessageDialog dialog(owner, text, title, form);
    if (form & MB_ICONMASK)
        MessageBeep(form);
    return dialog.Run();
}

int MessageBoxA(HWND owner, const char* text, const char* title, UINT form)
{
    return MessageBoxW(owner, utf8_to_wide(text ? text : ""), utf8_to_wide(title ? title : ""), form);
}

bool MessageBeep(UINT)
{
    screen_back_end().Beep();
    return true;
}
