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
        : DialogWindow(owner, title), text(text), icon(form & MB_ICONMASK), buttons(buttons_of(form))
    {
        const int left = margin + (icon ? icon_size + margin : 0);
        SIZE extent = TextExtent(left);
        const int room = screen_size().cy - GetSystemMetrics(SM_CYCAPTION) - button_height - 4 * margin;
        scrolls = extent.cy > room;
        if (scrolls)
            extent = AddLines(left, {extent.cx, room});
        const int row = int(buttons.size()) * (button_width + gap) - gap;
        const int width = std::max({left + int(extent.cx) + margin, row + 2 * margin, theme::scaled(300)});
        const int text_height = std::max(int(extent.cy), icon ? icon_size : 0);
        const int top = margin + text_height + margin;
        text_place = {left, margin + (text_height - int(extent.cy)) / 2, width - margin, top};
        SetSize({width, top + button_height + margin});
        AddButtons(width, top, default_button_of(form, buttons.size()));
    }

protected:
    void Command(int id, int, HWND) override
    {
        const bool offered =
            std::any_of(buttons.begin(), buttons.end(), [id](const AnswerButton& button) { return button.id == id; });
        if (offered)
            End(id);
        else if (id == IDCANCEL) // by Escape or the close button: OK where there is no more, else No
            End(buttons.back().id);
    }

    void Paint(HDC context, const RECT&) override
    {
        if (!scrolls)
            context->DrawString(text,
                                {float(text_place.left), float(text_place.top),
                                 float(text_place.right - text_place.left), float(text_place.bottom - text_place.top)},
                                theme::text, {Align::Near, Align::Near, true, false, false});
        if (icon)
            PaintIcon(*context);
    }

private:
    // A long text makes the box wider before it makes it very high.
    SIZE TextExtent(int left) const
    {
        const SIZE desktop = screen_size();
        const int widest = std::max(theme::scaled(200), int(desktop.cx) - left - 3 * margin);
        SIZE extent{};
        for (int width = theme::scaled(380);; width = width * 3 / 2) {
            extent = measure_text(text, *GetStockFont(DEFAULT_GUI_FONT), float(std::min(width, widest)));
            if (extent.cy <= desktop.cy / 3 || width >= widest)
                break;
        }
        return {extent.cx + 1, extent.cy};
    }

    // For a text that the screen has no room for.
    SIZE AddLines(int left, SIZE room)
    {
        const int beside = theme::scaled(theme::scroll_bar_width + 2 * theme::padding) + 2;
        room.cx = std::min(room.cx + beside, screen_size().cx - left - 2 * margin);
        const auto lines = wrapped_lines(text, *GetStockFont(DEFAULT_GUI_FONT), float(room.cx - beside));
        const HWND list = Add(L"ListBox", L"", LBS_HASSTRINGS | LBS_NOSEL | WS_TABSTOP,
                              {left, margin, left + room.cx, margin + room.cy}, lines_id);
        for (const std::wstring& line : lines)
            SendMessage(list, LB_ADDSTRING, 0, LPARAM(line.c_str()));
        return room;
    }

    // The first answer stands at the right.
    void AddButtons(int width, int top, size_t chosen)
    {
        int right = width - margin;
        for (size_t i = 0; i < buttons.size(); ++i) {
            const uint32_t kind = i == chosen ? BS_DEFPUSHBUTTON : BS_PUSHBUTTON;
            const HWND button = Add(L"Button", buttons[i].text, kind | WS_TABSTOP,
                                    {right - button_width, top, right, top + button_height}, buttons[i].id);
            if (i == chosen)
                FocusFirst(button);
            right -= button_width + gap;
        }
    }

    void PaintIcon(Graphics& graphics)
    {
        const float x = float(margin), y = float(margin), size = float(icon_size), middle = x + size / 2;
        const bool warning = icon == MB_ICONWARNING;
        const uint32_t colour = icon == MB_ICONSTOP ? 0xFFB04A3A : warning ? 0xFFC8922E : theme::accent;
        Path shape;
        if (warning)
            shape.MoveTo(middle, y + 1).LineTo(x + size, y + size - 2).LineTo(x, y + size - 2).Close();
        else
            shape.Ellipse({x, y, size, size});
        graphics.FillPath(shape, colour);
        if (warning)
            graphics.StrokePath(shape, {colour, size / 10, true, {}});
        const wchar_t* sign = icon == MB_ICONQUESTION ? L"?" : icon == MB_ICONINFORMATION ? L"i" : L"!";
        graphics.SetFont({L"", size * 0.66f, 700, false, false});
        graphics.DrawString(sign, {x, warning ? y + size * 0.1f : y, size, size}, 0xFFFFFFFF,
                            {Align::Centre, Align::Centre, false, false, false});
    }

    static constexpr int lines_id = 100;

    const int margin = theme::scaled(16), gap = theme::scaled(8), icon_size = theme::scaled(32);
    const int button_width = theme::scaled(84), button_height = theme::scaled(24);
    const std::wstring text;
    const uint32_t icon;
    const std::span<const AnswerButton> buttons;
    RECT text_place{};
    bool scrolls = false;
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
