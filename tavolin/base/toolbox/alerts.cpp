#include "tavolin/base/toolbox/alerts.h"

#include "platform/toolbox/controls.h"
#include "platform/toolbox/dialogs.h"
#include "platform/toolbox/events.h"
#include "platform/toolbox/quickdraw.h"
#include "platform/toolbox/resources.h"
#include "platform/windows/dialogs.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/texts/alert_log.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/base/windows/monitor_manager.h"
#include "tavolin/base/windows/program_windows.h"
#include "tavolin/upcalls/interface_state.h"

#include <string>

namespace
{

constexpr int16_t kMessages = 1; // string lists
constexpr int16_t kErrorFormats = 25;
constexpr int16_t kTextAlert = 6; // alert resources whose text is "^0"
constexpr int16_t kCancelTextAlert = 146;
constexpr UINT kPlainBeep = 0xFFFFFFFF;

using ShowAlert = int16_t (*)(int16_t id, ModalFilter filter);

// Null: the item is none, or there is no such item.
ControlRef button_of(DialogPtr dialog, int16_t item)
{
    if (CountDialogItems(dialog) < item)
        return nullptr;
    int16_t kind = 0;
    Handle button = nullptr;
    GetDialogItem(dialog, item, &kind, &button, nullptr);
    return (kind & ~itemDisable) == ctrlItem + btnCtrl ? reinterpret_cast<ControlRef>(button) : nullptr;
}

// Escape presses the second button, unless there is none, or the first one cancels.
bool escape_cancels_filter(DialogPtr dialog, EventRecord* event, int16_t* item)
{
    constexpr uint8_t kEscape = 27;
    constexpr int16_t kFirst = 1, kSecond = 2;
    if ((event->what != keyDown && event->what != autoKey) || uint8_t(event->message) != kEscape)
        return false;
    const ControlRef first = button_of(dialog, kFirst), second = button_of(dialog, kSecond);
    const bool first_cancels = first && pstring_to_string((*first)->contrlTitle) == "Cancel";
    *item = second && !first_cancels ? kSecond : kFirst;
    if (const ControlRef button = *item == kFirst ? first : second)
        PressControl(button);
    return true;
}

void centre_on_main_monitor(Rect& rect)
{
    const Rect monitor = MonitorManager::Instance().MainMonitorRect();
    const int width = rect.right - rect.left;
    const int height = rect.bottom - rect.top;
    const int left = monitor.left + (monitor.right - monitor.left - width) / 2;
    const int top = monitor.top + (monitor.bottom - monitor.top - height) / 2;
    rect = {int16_t(top), int16_t(left), int16_t(top + height), int16_t(left + width)};
}

int16_t answer_without_alert()
{
    return feature_enabled("Drafton-UI") ? 1 : 2;
}

// 0 when there is no such alert.
int16_t run_alert(int16_t number, ShowAlert show)
{
    const Handle alert = GetResource('ALRT', number);
    if (!alert)
        return 0;
    if (alerts_silenced()) {
        MessageBeep(kPlainBeep);
        LogAlertNumber(number);
        return 1;
    }
    show_main_window();
    centre_on_main_monitor(*reinterpret_cast<Rect*>(*alert));
    InitCursor();
    const ModalMenuBar menus;
    return show(number, escape_cancels_filter);
}

int16_t alert_or_text(int16_t number, ShowAlert show)
{
    if (const int16_t item = run_alert(number, show))
        return item;
    stop_alert_text(("ALRT not found - " + std::to_string(number)).c_str());
    return answer_without_alert();
}

int16_t text_alert(ConstPascal text, int16_t (*alert)(int16_t number))
{
    if (alerts_silenced()) {
        MessageBeep(kPlainBeep);
        log_alert_text(pstring_to_string(text));
        return 1;
    }
    ParamText(text, nullptr, nullptr, nullptr);
    return alert(kTextAlert);
}

// Fills "%d" and "%c" with the parts of a four-character code, the first as a number.
std::string fill_error_format(const std::string& format, OSType code)
{
    std::string text;
    int shift = 24;
    for (size_t i = 0; i < format.size(); i++) {
        const char kind = format[i] == '%' && i + 1 < format.size() ? format[i + 1] : '\0';
        if (kind == 'd' || kind == 'c') {
            const uint8_t part = shift >= 0 ? uint8_t(code >> shift) : 0;
            text += kind == 'd' ? std::to_string(part) : std::string(1, char(part));
            shift -= 8;
        } else {
            text += format[i];
        }
        i += kind == 'd' || kind == 'c' || kind == '%';
    }
    return text;
}

} // namespace

int16_t note_alert(int16_t number)
{
    return alert_or_text(number, NoteAlert);
}

int16_t caution_alert(int16_t number)
{
    return alert_or_text(number, CautionAlert);
}

int16_t stop_alert(int16_t number)
{
    if (const int16_t item = run_alert(number, StopAlert))
        return item;
    SysBeep(1);
    return answer_without_alert();
}

int16_t stop_alert_text(const char* text)
{
    if (alerts_silenced()) {
        log_alert_text(text);
        return 0;
    }
    uint8_t pascal[256];
    string_to_pstring(text, pascal);
    ParamText(pascal, nullptr, nullptr, nullptr);
    return run_alert(kTextAlert, StopAlert);
}

int16_t alert_ind_string(int16_t list, int16_t item, ConstPascal text)
{
    uint8_t listed[256];
    if (!text)
        get_ind_string(listed, list, item);
    return text_alert(text ? text : listed, stop_alert);
}

int16_t show_alert_message(int16_t item)
{
    return alert_ind_string(kMessages, item);
}

int16_t note_alert_message(int16_t item)
{
    uint8_t text[256];
    get_ind_string(text, kMessages, item);
    return text_alert(text, note_alert);
}

int16_t caution_alert_message(int16_t item)
{
    uint8_t text[256];
    get_ind_string(text, kMessages, item);
    ParamText(text, nullptr, nullptr, nullptr);
    return caution_alert(kTextAlert);
}

int16_t stop_alert_146_message(int16_t item)
{
    uint8_t text[256];
    get_ind_string(text, kMessages, item);
    ParamText(text, nullptr, nullptr, nullptr);
    return stop_alert(kCancelTextAlert);
}

int16_t alert_error_code(int16_t item, OSType code, const char* message)
{
    uint8_t text[256];
    get_ind_string(text, kErrorFormats, item);
    string_to_pstring(fill_error_format(pstring_to_string(text), code) + (message ? message : ""), text);
    return text_alert(text, note_alert);
}
