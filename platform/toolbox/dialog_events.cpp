#include "platform/toolbox/dialog_focus.h"
#include "platform/toolbox/dialog_items.h"
#include "platform/toolbox/dialog_updates.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/text.h"
#include "platform/windows/modal.h"
#include "platform/windows/window.h"

#include <algorithm>

// Keyboard and mouse in dialogs.

namespace
{
bool takes_keyboard(const DialogItem& item)
{
    if (item.Hidden() || !item.Enabled())
        return false;
    if (item.Family() == editText)
        return true;
    return item.IsControl() && item.handle && (*item.Control())->contrlVis &&
           (*item.Control())->contrlDefinition != scrollBarProc && (*item.Control())->contrlHilite != kDisabledPart;
}

void set_control_focus(DialogRecord& dialog, int16_t item)
{
    const int16_t before = std::exchange(dialog.items->focus, item);
    for (const int16_t number : {before, item})
        if (const DialogItem* control = dialog_item(&dialog, number)) {
            (*control->Control())->hasFocus = number == item;
            if (dialog.visible)
                Draw1Control(control->Control());
        }
}

// Puts the one text record to work in another item.
void open_field(DialogRecord& dialog, int16_t number)
{
    const DialogItem& item = *dialog_item(&dialog, number);
    const int16_t before = std::exchange(dialog.editField, int16_t(number - 1));
    TERec& text = **dialog.textH;
    text.active = false;
    text.hText = item.handle;
    text.destRect = text.viewRect = item.rect;
    text.txFont = dialog.textFont;
    text.txSize = dialog.textSize;
    text.autoView = true;
    text.selStart = text.selEnd = text.selAnchor = 0;
    TECalText(dialog.textH);
    if (before >= 0 && before != number - 1 && dialog.visible)
        draw_dialog_item(&dialog, int16_t(before + 1));
}
} // namespace

void focus_dialog_item(DialogPtr window, int16_t number, int16_t from, int16_t to)
{
    DialogRecord* dialog = dialog_record(window);
    const DialogItem* item = dialog_item(window, number);
    if (!item)
        return;
    if (item->IsControl()) {
        if (dialog->textH)
            TEDeactivate(dialog->textH);
        set_control_focus(*dialog, number);
    } else if (item->Family() == editText && dialog->textH) {
        set_control_focus(*dialog, 0);
        if (dialog->editField != number - 1 || (*dialog->textH)->hText != item->handle)
            open_field(*dialog, number);
        TEActivate(dialog->textH);
        TESetSelect(from, to, dialog->textH);
    } else {
        return;
    }
    if (dialog->visible && dialog->editField >= 0)
        draw_dialog_item(window, int16_t(dialog->editField + 1));
}

void focus_next_item(DialogPtr window, bool backwards)
{
    const DialogRecord* dialog = dialog_record(window);
    const auto count = int16_t(dialog->items->list.size());
    int16_t number = dialog->items->focus ? dialog->items->focus : int16_t(dialog->editField + 1);
    for (int16_t i = 0; i < count; ++i) {
        number = int16_t(number + (backwards ? -1 : 1));
        number = number < 1 ? count : number > count ? int16_t(1) : number;
        if (takes_keyboard(*dialog_item(window, number))) {
            focus_dialog_item(window, number, 0, 32767);
            return;
        }
    }
}

// Events

bool IsDialogEvent(const EventRecord* event)
{
    if (event->what == updateEvt || event->what == activateEvt)
        return dialog_record(reinterpret_cast<DialogPtr>(event->message));
    if (event->what == mouseDown || event->what == mouseUp) {
        WindowPtr window = nullptr;
        return MacFindWindow(event->where, &window) == inContent && dialog_record(window);
    }
    return dialog_record(FrontWindow());
}

namespace
{
int16_t press_item(DialogRecord& dialog, int16_t number)
{
    const DialogItem& item = *dialog_item(&dialog, number);
    return PressControl(item.Control()) != kNoPart && item.Enabled() ? number : int16_t(0);
}

// Whether the key is one of those for the clipboard, Undo and Redo.
bool edit_command(DialogRecord& dialog, char key, bool shift)
{
    switch (key | 0x20) {
    case 'a':
        TESetSelect(0, 32767, dialog.textH);
        return true;
    case 'c':
        TECopy(dialog.textH);
        return true;
    case 'x':
        TECut(dialog.textH);
        return true;
    case 'v':
        TEPaste(dialog.textH);
        return true;
    case 'z':
        shift ? TERedo(dialog.textH) : TEUndo(dialog.textH);
        return true;
    case 'y':
        TERedo(dialog.textH);
        return true;
    default:
        return false;
    }
}

int16_t key_in_dialog(DialogRecord& dialog, const EventRecord& event)
{
    const auto key = uint8_t(event.message);
    if (key == kTabCharacter) {
        focus_next_item(&dialog, event.modifiers & shiftKey);
        return 0;
    }
    if (dialog.items->focus != 0) {
        const bool opens = key == ' ' || (key == kDownArrowCharacter &&
                                          (*dialog_item(&dialog, dialog.items->focus)->Control())->contrlMenu);
        return opens ? press_item(dialog, dialog.items->focus) : int16_t(0);
    }
    if (!dialog.textH || dialog.editField < 0 || key == kReturnCharacter || key == kEnterCharacter ||
        key == kEscapeCharacter)
        return 0;
    const auto typed = wchar_t(event.message >> 16);
    if (event.modifiers & cmdKey && key >= ' ' && key != kDeleteCharacter) {
        if (!edit_command(dialog, char(key), event.modifiers & shiftKey))
            return 0;
    } else if (typed >= ' ' && typed != kDeleteCharacter && key >= ' ') {
        const std::string text = wide_to_utf8(std::wstring(1, typed));
        TEInsert(text.data(), int32_t(text.size()), dialog.textH);
    } else {
        TEKey(key, dialog.textH);
    }
    const auto number = int16_t(dialog.editField + 1);
    return dialog_item(&dialog, number)->Enabled() ? number : int16_t(0);
}

int16_t click_in_dialog(DialogRecord& dialog, const EventRecord& event)
{
    Point point = event.where;
    GlobalToLocal(&point);
    const auto number = int16_t(FindDialogItem(&dialog, point) + 1);
    const DialogItem* item = dialog_item(&dialog, number);
    if (!item)
        return 0;
    if (item->IsControl()) {
        const auto any_action = reinterpret_cast<ControlAction>(intptr_t(-1));
        if (event.message == kTipBounced && item->handle && (*item->Control())->contrlDefinition != scrollBarProc)
            return 0;
        if (!item->handle || TrackControl(item->Control(), point, any_action) == kNoPart)
            return 0;
    } else if (item->Family() == editText && dialog.textH) {
        if (dialog.editField != number - 1 || dialog.items->focus != 0) {
            const TERec& text = **dialog.textH;
            focus_dialog_item(&dialog, number, text.selStart, text.selStart);
        }
        TEClick(point, event.modifiers & shiftKey, dialog.textH);
    }
    return item->Enabled() ? number : int16_t(0);
}

void update_dialog(DialogPtr dialog)
{
    BeginUpdate(dialog);
    const CurrentPort current(dialog);
    DrawDialog(dialog);
    EndUpdate(dialog);
}
} // namespace

bool DialogSelect(const EventRecord* event, DialogPtr* window, int16_t* item)
{
    const bool names_window = event->what == updateEvt || event->what == activateEvt;
    DialogRecord* dialog = dialog_record(names_window ? reinterpret_cast<DialogPtr>(event->message) : FrontWindow());
    *item = 0;
    *window = dialog;
    if (!dialog)
        return false;
    const CurrentPort current(dialog);
    switch (event->what) {
    case updateEvt:
        update_dialog(dialog);
        break;
    case activateEvt:
        if (dialog->textH && dialog->items->focus == 0)
            event->modifiers& activeFlag ? TEActivate(dialog->textH) : TEDeactivate(dialog->textH);
        break;
    case mouseDown:
        *item = click_in_dialog(*dialog, *event);
        break;
    case keyDown:
    case autoKey:
        *item = key_in_dialog(*dialog, *event);
        break;
    default:
        if (dialog->textH)
            TEIdle(dialog->textH);
    }
    return *item != 0;
}

int16_t button_with_keyboard(DialogPtr window)
{
    const DialogRecord* const dialog = dialog_record(window);
    const int16_t number = dialog ? dialog->items->focus : int16_t(0);
    const DialogItem* const item = dialog_item(window, number);
    return item && item->IsButton() ? number : int16_t(0);
}

bool text_field_has_keyboard(WindowPtr window)
{
    const DialogRecord* const dialog = dialog_record(window);
    return dialog && dialog->textH && dialog->editField >= 0 && dialog->items->focus == 0;
}

// Return and Enter answer the button that has the keyboard, else the default one, Escape the cancel button, as if they
// had been clicked.
static bool standard_filter(DialogPtr window, EventRecord* event, int16_t* item)
{
    DialogRecord* dialog = dialog_record(window);
    if (!dialog || (event->what != keyDown && event->what != autoKey))
        return false;
    const auto key = uint8_t(event->message);
    const bool accepts = key == kReturnCharacter || key == kEnterCharacter;
    const int16_t chosen = button_with_keyboard(window);
    const int16_t number = accepts                   ? (chosen ? chosen : dialog->aDefItem)
                           : key == kEscapeCharacter ? dialog->cancelItem
                                                     : int16_t(0);
    const DialogItem* button = dialog_item(window, number);
    if (!button || !button->IsButton() || !button->handle || PressControl(button->Control()) == kNoPart)
        return false;
    *item = number;
    return true;
}

Err GetStdFilterProc(ModalFilter* filter)
{
    *filter = standard_filter;
    return 0;
}

namespace
{
// A press outside of the dialog in front only beeps.
bool is_outside(const EventRecord& event, DialogPtr dialog)
{
    if (event.what != mouseDown)
        return false;
    WindowPtr window = nullptr;
    const int16_t part = MacFindWindow(event.where, &window);
    if (window == dialog && part == inDrag)
        DragWindow(dialog, event.where, nullptr);
    else if (window != dialog)
        SysBeep(1);
    return window != dialog || part != inContent;
}
} // namespace

UpdateBehindDialogs& update_behind_dialogs()
{
    static UpdateBehindDialogs update = nullptr;
    return update;
}

void ModalDialog(ModalFilter filter, int16_t* item)
{
    constexpr uint32_t rest = 6; // ticks between two null events
    const DialogPtr dialog = FrontWindow();
    *item = 0;
    if (!dialog_record(dialog))
        return;
    const ModalScope modal(dialog->native);
    SetActiveWindow(dialog->native); // a message that was shown meanwhile gave the keyboard to somebody else
    while (*item == 0) {
        if (FrontWindow() == dialog && GetActiveWindow() != dialog->native) // another one lay on top meanwhile
            SetActiveWindow(dialog->native);
        EventRecord event;
        WaitNextEvent(everyEvent, &event, rest, nullptr);
        if (filter && filter(dialog, &event, item))
            return;
        if (standard_filter(dialog, &event, item))
            return;
        if (event.what == updateEvt && WindowPtr(event.message) != dialog && update_behind_dialogs()) {
            update_behind_dialogs()(event); // else the same event would come again and again
            MacSetPort(dialog);
            continue;
        }
        DialogPtr hit = nullptr;
        if (!is_outside(event, dialog) && IsDialogEvent(&event) && DialogSelect(&event, &hit, item) && hit != dialog)
            *item = 0;
    }
}
