#include "tavolin/base/texts/message_boxes.h"

#include "nxcore/memory/globals.h"
#include "nxcore/strings/wide_string.h"
#include "platform/windows/dialogs.h"
#include "tavolin/base/texts/alert_log.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/base/windows/program_windows.h"
#include "tavolin/upcalls/interface_state.h"

namespace
{

constexpr int kOtherAnswer = 3;

// The first button is OK or Yes, the second No or Cancel.
struct Form {
    UINT style;
    int ok;
    int cancel = kOtherAnswer;
    int yes = kOtherAnswer;
    int no = kOtherAnswer;
};

Form form_of(MessageBoxType type)
{
    switch (type) {
    case MessageBoxType::Ok:
        return {MB_OK, 1};
    case MessageBoxType::OkCancel:
        return {MB_OKCANCEL, 1, 2};
    case MessageBoxType::CancelOk:
        return {MB_OKCANCEL | MB_DEFBUTTON2, 2, 3};
    case MessageBoxType::NoYes:
        return {MB_YESNO | MB_DEFBUTTON2, 3, 3, 2, 1};
    case MessageBoxType::YesNo:
        return {MB_YESNO, 3, 3, 1, 2};
    case MessageBoxType::YesNoCancel:
        return {MB_YESNOCANCEL, 3, 3, 1, 2};
    case MessageBoxType::CancelOkOnTop:
        return {MB_OKCANCEL | MB_DEFBUTTON2 | MB_TOPMOST, 2, 3};
    case MessageBoxType::YesNoCancelOnTop:
        return {MB_YESNOCANCEL | MB_TOPMOST, 3, 3, 1, 2};
    }
    return {MB_OK, kOtherAnswer};
}

const std::wstring& title()
{
    static const std::wstring name = StringTable::Instance().Lookup(L"Branding", L"AppName");
    return name;
}

} // namespace

int show_message_box(const std::wstring& text, MessageBoxType type)
{
    if (alerts_silenced()) {
        log_alert_wide(text);
        return 1;
    }
    show_main_window();
    const ModalMenuBar modal;
    const Form form = form_of(type);
    switch (MessageBoxW(TWIN_NxGlobals::ghMainFrame, text, title(), form.style | MB_ICONWARNING | MB_SETFOREGROUND)) {
    case IDOK:
        return form.ok;
    case IDCANCEL:
        return form.cancel;
    case IDYES:
        return form.yes;
    case IDNO:
        return form.no;
    default:
        return kOtherAnswer;
    }
}

void message_box_text(const std::wstring& text, const TNxStringUTF8& argument)
{
    TNxStringUTF8 filled = text;
    filled.Replace(L"%s", argument, 0);
    show_message_box(filled);
}

int message_box_by_key(const std::string& key, MessageBoxType type)
{
    const std::wstring path = mb_to_w(key.find('|') == key.npos ? "Message Boxes|" + key : key);
    return show_message_box(StringTable::Instance().LookupPath(path), type);
}

int message_box_ind_string(int16_t item)
{
    constexpr int16_t kMessages = 32;
    return show_message_box(indexed_text_w(kMessages, item));
}
