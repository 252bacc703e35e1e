#include "ostro/ui/page_menu.h"

#include "ostro/util/service_log.h"
#include "platform/toolbox/menus.h"
#include "platform/windows/controls.h"
#include "platform/windows/messages.h"
#include "platform/windows/services.h"
#include "platform/windows/window.h"

#include <span>

namespace
{

enum Text : uint32_t { kLine = 0, kUndo = 92, kCut, kCopy, kPaste, kSelectAll, kCopyLink, kRefresh };

struct Choice {
    Text text;
    bool possible = true;
};

Text choose(const WHeskMFCUI& texts, std::span<const Choice> choices, POINT where)
{
    constexpr int16_t menu_id = 30'000; // in no menu bar
    constexpr uint8_t title[] = {0}, item[] = {1, 'x'}, line[] = {2, '(', '-'};
    const MenuHandle menu = NewMenu(menu_id, title);
    for (const Choice& choice : choices) {
        MacAppendMenu(menu, choice.text == kLine ? line : item);
        const int16_t number = CountMenuItems(menu);
        if (choice.text != kLine)
            SetMenuItemTextUnicode(menu, number, texts.GetText(choice.text));
        if (!choice.possible)
            DisableItem(menu, number);
    }
    const int chosen = PopUpMenuSelect(menu, int16_t(where.y), int16_t(where.x), 0) & 0xFFFF;
    DisposeMenu(menu);
    return chosen ? choices[size_t(chosen - 1)].text : kLine;
}

} // namespace

void open_text_menu(const WHeskMFCUI& texts, HWND field, POINT where)
{
    const LRESULT selection = SendMessage(field, EM_GETSEL, 0, 0);
    const bool selected = low_word(uintptr_t(selection)) != high_word(uintptr_t(selection));
    const bool writable = !(GetWindowLong(field, GWL_STYLE) & ES_READONLY);
    const Choice choices[] = {{kUndo, writable},
                              {kLine},
                              {kCut, selected && writable},
                              {kCopy, selected},
                              {kPaste, writable && !clipboard_text().empty()},
                              {kLine},
                              {kSelectAll, !GetWindowText(field).empty()}};
    switch (choose(texts, choices, where)) {
    case kUndo:
        SendMessage(field, WM_UNDO, 0, 0);
        break;
    case kCut:
        SendMessage(field, WM_CUT, 0, 0);
        break;
    case kCopy:
        SendMessage(field, WM_COPY, 0, 0);
        break;
    case kPaste:
        SendMessage(field, WM_PASTE, 0, 0);
        break;
    case kSelectAll:
        SendMessage(field, EM_SETSEL, 0, -1);
        break;
    default:
        break;
    }
}

void open_page_menu(const WHeskMFCUI& texts, const std::wstring& link, POINT where,
                    const std::function<void()>& refresh)
{
    const bool is_of_the_web = link.starts_with(L"https://") || link.starts_with(L"http://");
    const Choice choices[] = {{kCopyLink, is_of_the_web}, {kLine}, {kRefresh}};
    const Text chosen = choose(texts, choices, where);
    if (chosen == kCopyLink)
        set_clipboard_text(link);
    else if (chosen == kRefresh)
        refresh();
}
