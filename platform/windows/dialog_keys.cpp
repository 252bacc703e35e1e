#include "platform/windows/controls.h"
#include "platform/windows/dialogs.h"
#include "platform/windows/input.h"
#include "platform/windows/native_window.h"

#include <algorithm>
#include <cwctype>

// The keyboard in windows full of controls: Tab goes round, arrows move within a group, Return presses the default
// button, Escape cancels. An underlined letter reaches its control, with Alt while something is typed.
// Shortcuts answer nothing.

namespace
{
int dialog_code(HWND window)
{
    return int(SendMessage(window, WM_GETDLGCODE, 0, 0));
}

bool can_take_focus(const NativeWindow& window)
{
    return window.Visible() && window.Enabled();
}

// The controls of a dialog in the order in which they were made, those inside hosts too.
void collect_controls(const NativeWindow& parent, std::vector<NativeWindow*>& controls)
{
    for (auto child = parent.children.rbegin(); child != parent.children.rend(); ++child) {
        if (!can_take_focus(**child))
            continue;
        if ((*child)->extended_style & WS_EX_CONTROLPARENT)
            collect_controls(**child, controls);
        else
            controls.push_back(*child);
    }
}

std::vector<NativeWindow*> controls_of(const NativeWindow& dialog)
{
    std::vector<NativeWindow*> controls;
    collect_controls(dialog, controls);
    return controls;
}

void focus_control(HWND window)
{
    SetFocus(window);
    if (dialog_code(window) & DLGC_HASSETSEL)
        SendMessage(window, EM_SETSEL, 0, -1);
}

// Of several radio buttons only the chosen one is a stop.
bool is_stop(const NativeWindow* window)
{
    if (!(window->style & WS_TABSTOP))
        return false;
    return !(dialog_code(const_cast<HWND>(window)) & DLGC_RADIOBUTTON) ||
           SendMessage(const_cast<HWND>(window), BM_GETCHECK, 0, 0) == BST_CHECKED || window->style & WS_GROUP;
}

bool go_round(const NativeWindow& dialog, bool backwards)
{
    const std::vector<NativeWindow*> controls = controls_of(dialog);
    const size_t count = controls.size();
    const auto here = std::find(controls.begin(), controls.end(), GetFocus());
    size_t at = here == controls.end() ? (backwards ? 0 : count - 1) : size_t(here - controls.begin());
    for (size_t i = 0; i < count; ++i) {
        at = (at + (backwards ? count - 1 : 1)) % count;
        if (is_stop(controls[at])) {
            focus_control(controls[at]);
            return true;
        }
    }
    return false;
}

bool move_in_group(const NativeWindow& dialog, bool backwards)
{
    const std::vector<NativeWindow*> controls = controls_of(dialog);
    const auto here = std::find(controls.begin(), controls.end(), GetFocus());
    if (here == controls.end())
        return false;
    auto first = here;
    while (first != controls.begin() && !((*first)->style & WS_GROUP))
        --first;
    auto last = here + 1;
    while (last != controls.end() && !((*last)->style & WS_GROUP))
        ++last;
    const auto count = last - first;
    const auto next = first + (here - first + (backwards ? count - 1 : 1)) % count;
    SetFocus(*next);
    if (dialog_code(*next) & DLGC_RADIOBUTTON)
        SendMessage(*next, BM_CLICK, 0, 0);
    return true;
}

HWND default_button(const NativeWindow& dialog)
{
    if (GetFocus() && dialog_code(GetFocus()) & DLGC_BUTTON && !(dialog_code(GetFocus()) & DLGC_RADIOBUTTON) &&
        IsChild(const_cast<HWND>(&dialog), GetFocus()) && (GetFocus()->style & BS_TYPEMASK) <= BS_DEFPUSHBUTTON)
        return GetFocus();
    for (NativeWindow* control : controls_of(dialog))
        if (dialog_code(control) & DLGC_DEFPUSHBUTTON)
            return control;
    return nullptr;
}

bool press_default(HWND dialog)
{
    if (const HWND button = default_button(*dialog))
        SendMessage(button, BM_CLICK, 0, 0);
    else
        SendMessage(dialog, WM_COMMAND, IDOK, 0);
    return true;
}

bool cancel(HWND dialog)
{
    const HWND button = GetDlgItem(dialog, IDCANCEL);
    if (!button || button->Enabled())
        SendMessage(dialog, WM_COMMAND, IDCANCEL, LPARAM(button));
    return true;
}

// The letter behind "&", lower case; 0 for none.
wchar_t mnemonic_of(const std::wstring& text)
{
    for (size_t at = text.find(L'&'); at != std::wstring::npos && at + 1 < text.size(); at = text.find(L'&', at + 2))
        if (text[at + 1] != L'&')
            return wchar_t(std::towlower(wint_t(text[at + 1])));
    return 0;
}

// A label hands the focus on to the control behind it.
bool press_mnemonic(const NativeWindow& dialog, wchar_t letter)
{
    const std::vector<NativeWindow*> controls = controls_of(dialog);
    for (size_t i = 0; i < controls.size(); ++i) {
        if (mnemonic_of(controls[i]->title) != wchar_t(std::towlower(wint_t(letter))))
            continue;
        const int code = dialog_code(controls[i]);
        if (code & DLGC_BUTTON) {
            SetFocus(controls[i]);
            SendMessage(controls[i], BM_CLICK, 0, 0);
            return true;
        }
        if (code & DLGC_STATIC && i + 1 < controls.size()) {
            focus_control(controls[i + 1]);
            return true;
        }
    }
    return false;
}

// The letter that the key types, or else the Latin one that stands for it.
bool press_letter_of(const NativeWindow& dialog, const MSG& key)
{
    const wchar_t typed = typed_character(key.lParam);
    return (typed && press_mnemonic(dialog, typed)) ||
           (key.wParam >= 'A' && key.wParam <= 'Z' && press_mnemonic(dialog, wchar_t(key.wParam)));
}
} // namespace

bool IsDialogMessage(HWND dialog, MSG* message)
{
    if (!live_window(dialog) || (message->hwnd != dialog && !IsChild(dialog, message->hwnd)))
        return false;
    if (message->message == WM_SYSKEYDOWN && press_letter_of(*dialog, *message))
        return true;
    if (message->message == WM_KEYDOWN) {
        const int wants = live_window(message->hwnd) && message->hwnd != dialog ? dialog_code(message->hwnd) : 0;
        if (!(wants & DLGC_WANTALLKEYS)) {
            switch (message->wParam) {
            case VK_TAB:
                if (!(wants & DLGC_WANTTAB))
                    return go_round(*dialog, GetKeyState(VK_SHIFT) & 0x8000);
                break;
            case VK_LEFT:
            case VK_UP:
            case VK_RIGHT:
            case VK_DOWN:
                if (!(wants & DLGC_WANTARROWS))
                    return move_in_group(*dialog, message->wParam == VK_LEFT || message->wParam == VK_UP);
                break;
            case VK_RETURN:
            case VK_ENTER:
                return press_default(dialog);
            case VK_ESCAPE:
            case VK_CANCEL:
                return cancel(dialog);
            default:
                if (!(wants & DLGC_WANTCHARS) && !(GetKeyState(VK_CONTROL) & 0x8000) &&
                    press_letter_of(*dialog, *message))
                    return true;
                break;
            }
        }
    }
    TranslateMessage(message);
    DispatchMessage(message);
    return true;
}
