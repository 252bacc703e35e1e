#include "tavolin/base/dialogs/dialog_handler.h"

#include "platform/toolbox/dialog_focus.h"
#include "platform/toolbox/port_scopes.h"
#include "tavolin/base/dialogs/dialog_placing.h"
#include "tavolin/base/dialogs/number_items.h"
#include "tavolin/upcalls/event_loop.h"
#include "tavolin/upcalls/interface_state.h"

#include <memory>

namespace
{

constexpr int16_t accept_item = 1;
constexpr int16_t cancel_item = 2;

DialogPtr make_dialog(const CDialogHandler::Setup& setup)
{
    if (!setup.place)
        return get_new_dialog_centered(setup.dialog, setup.behind);
    const DialogPtr dialog = GetNewDialog(setup.dialog, nullptr, setup.behind);
    if (dialog)
        MacMoveWindow(dialog, setup.place->h, setup.place->v, false);
    return dialog;
}

} // namespace

CDialogHandler::CDialogHandler(const Setup& setup) : m_dialog(make_dialog(setup)), m_secondary(setup.secondary)
{
    if (m_dialog)
        SetWRefCon(m_dialog, Ref(this));
}

CDialogHandler::~CDialogHandler()
{
    if (m_dialog)
        DisposeDialog(m_dialog);
}

bool CDialogHandler::RunModal(bool keep_menus)
{
    if (!m_dialog)
        return false;
    const auto menu_bar = keep_menus ? nullptr : std::make_unique<ModalMenuBar>();
    const CurrentPort port(m_dialog);
    InitCursor();
    MacShowWindow(m_dialog);
    const AnswerWait recovery_goes_on;
    for (;;) {
        constexpr uint32_t idle_wait = 6; // ticks; carets blink
        EventRecord event = {};
        MacSetPort(m_dialog);
        WaitNextEvent(everyEvent, &event, idle_wait, nullptr);
        if (event.what == nullEvent)
            Idle(event);
        switch (IsForDialog(event) ? HandleDialogEvent(event) : HandleOtherEvent(event)) {
        case Request::Accept:
            if (m_accept_enabled && Accept())
                return true;
            break;
        case Request::Cancel:
            Cancel();
            return false;
        case Request::GoOn:
            break;
        }
    }
}

bool CDialogHandler::IsForDialog(const EventRecord& event) const
{
    switch (event.what) {
    case nullEvent:
    case mouseDown:
    case mouseUp: {
        WindowPtr window = nullptr;
        return MacFindWindow(event.where, &window) == inContent && window == m_dialog;
    }
    case updateEvt:
    case activateEvt:
        return WindowPtr(event.message) == m_dialog;
    case osEvt:
        return false;
    default:
        return IsDialogEvent(&event);
    }
}

CDialogHandler::Request CDialogHandler::HandleDialogEvent(const EventRecord& event)
{
    if (event.what == keyDown || event.what == autoKey) {
        bool taken = false;
        const Request request = HandleKey(event, taken);
        if (taken)
            return request;
    }
    DialogPtr dialog = nullptr;
    int16_t item = 0;
    if (!DialogSelect(&event, &dialog, &item) || dialog != m_dialog)
        return Request::GoOn;
    return item == accept_item ? Request::Accept : item == cancel_item ? Request::Cancel : ItemHit(item, event);
}

CDialogHandler::Request CDialogHandler::HandleKey(const EventRecord& event, bool& taken)
{
    const auto character = uint8_t(event.message);
    taken = true;
    if (FilterKey(character, event))
        return Request::GoOn;
    const int16_t button = button_with_keyboard(m_dialog);
    if (button && (character == kReturnCharacter || character == kEnterCharacter))
        return button == accept_item   ? Request::Accept
               : button == cancel_item ? Request::Cancel
                                       : ItemHit(button, event);
    switch (character) {
    case kReturnCharacter:
        taken = m_return_accepts;
        return Request::Accept;
    case kEnterCharacter:
        return Request::Accept;
    case kEscapeCharacter:
        return Request::Cancel;
    default:
        taken = false;
        return Request::GoOn;
    }
}

CDialogHandler::Request CDialogHandler::HandleOtherEvent(const EventRecord& event)
{
    Point place = {};
    if ((event.what == nullEvent || event.what == mouseDown) && IsOverSecondary(event, place)) {
        if (event.what == mouseDown)
            return SecondaryMouseDown(event, place);
        SecondaryMouseOver(event, place);
        return Request::GoOn;
    }
    return HandleEvent(event);
}

bool CDialogHandler::IsOverSecondary(const EventRecord& event, Point& place) const
{
    WindowPtr window = nullptr;
    if (!m_secondary || MacFindWindow(event.where, &window) != inContent || window != m_secondary)
        return false;
    const CurrentPort port(m_secondary);
    place = event.where;
    GlobalToLocal(&place);
    return true;
}

CDialogHandler::Request CDialogHandler::HandleEvent(const EventRecord& event)
{
    dialog_event_filter(event, m_dialog);
    return Request::GoOn;
}

void CDialogHandler::DrawUserItem(DialogPtr dialog, int16_t item)
{
    constexpr int16_t hidden_from = 8192;
    Rect place = {};
    GetDialogItem(dialog, item, nullptr, nullptr, &place);
    if (place.top < hidden_from)
        reinterpret_cast<CDialogHandler*>(GetWRefCon(dialog))->DrawItem(item);
}

void CDialogHandler::InstallUserItem(int16_t item)
{
    int16_t kind = 0;
    Rect place = {};
    GetDialogItem(m_dialog, item, &kind, nullptr, &place);
    SetDialogItem(m_dialog, item, kind, DrawUserItem, &place);
}

Handle CDialogHandler::ItemHandle(int16_t item) const
{
    Handle handle = nullptr;
    GetDialogItem(m_dialog, item, nullptr, &handle, nullptr);
    return handle;
}

void CDialogHandler::SetControlValue(int16_t item, int16_t value)
{
    if (const Handle control = ItemHandle(item))
        ::SetControlValue(reinterpret_cast<ControlRef>(control), value);
}

int16_t CDialogHandler::GetControlValue(int16_t item) const
{
    const Handle control = ItemHandle(item);
    return control ? ::GetControlValue(reinterpret_cast<ControlRef>(control)) : int16_t(0);
}

void CDialogHandler::SetItemText(int16_t item, ConstPascal text)
{
    SetDialogItemText(ItemHandle(item), text);
}

void CDialogHandler::SetItemText(int16_t item, const std::wstring& text)
{
    SetDialogItemText(ItemHandle(item), text);
}

void CDialogHandler::GetItemText(int16_t item, PascalBuffer text) const
{
    GetDialogItemText(ItemHandle(item), text);
}

std::wstring CDialogHandler::GetItemText(int16_t item) const
{
    return GetDialogItemText(ItemHandle(item));
}

void CDialogHandler::SetItemNumber(int16_t item, int32_t number)
{
    set_item_text_long(ItemHandle(item), number);
}

void CDialogHandler::EnableControl(int16_t item, bool enable)
{
    if (const Handle control = ItemHandle(item))
        HiliteControl(reinterpret_cast<ControlRef>(control), enable ? int16_t(kNoPart) : int16_t(kDisabledPart));
}

void CDialogHandler::EnableItem(int16_t item, bool enable)
{
    int16_t kind = 0;
    Handle handle = nullptr;
    Rect place = {};
    GetDialogItem(m_dialog, item, &kind, &handle, &place);
    kind = int16_t(enable ? kind & ~itemDisable : kind | itemDisable);
    SetDialogItem(m_dialog, item, kind, handle, &place);
}

void CDialogHandler::HideItem(int16_t item)
{
    HideDialogItem(m_dialog, item);
}
