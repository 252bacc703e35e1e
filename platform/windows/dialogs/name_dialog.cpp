#include "platform/windows/dialogs/name_dialog.h"

#include "platform/drawing/theme.h"
#include "platform/windows/dialogs/dialog_window.h"

namespace
{
constexpr int name_id = 100;

class NameDialog : public DialogWindow
{
public:
    NameDialog(HWND owner, const std::wstring& title, const std::wstring& prompt, const std::wstring& proposal)
        : DialogWindow(owner, title)
    {
        const int margin = theme::scaled(16), width = theme::scaled(340), line = theme::scaled(22);
        const int button = theme::scaled(84), gap = theme::scaled(8), row = margin + 2 * line + margin;
        SetSize({width, row + line + margin});
        Add(L"Static", prompt, 0, {margin, margin, width - margin, margin + line}, 0);
        const HWND edit = Add(L"Edit", proposal, WS_TABSTOP | ES_AUTOHSCROLL,
                              {margin, margin + line, width - margin, margin + 2 * line}, name_id, WS_EX_CLIENTEDGE);
        const int right = width - margin;
        Add(L"Button", L"OK", BS_DEFPUSHBUTTON | WS_TABSTOP, {right - button, row, right, row + line}, IDOK);
        Add(L"Button", L"Cancel", WS_TABSTOP, {right - 2 * button - gap, row, right - button - gap, row + line},
            IDCANCEL);
        SendMessage(edit, EM_SETSEL, 0, -1);
        FocusFirst(edit);
    }

    std::wstring Name() const { return GetWindowText(GetDlgItem(m_window, name_id)); }

protected:
    void Command(int id, int, HWND) override
    {
        if (id == IDCANCEL || (id == IDOK && !Name().empty()))
            End(id);
    }
};
} // namespace

std::optional<std::wstring> ask_for_name(HWND owner, const std::wstring& title, const std::wstring& prompt,
                                         const std::wstring& proposal)
{
    NameDialog dialog(owner, title, prompt, proposal);
    if (dialog.Run() != IDOK)
        return {};
    return dialog.Name();
}
