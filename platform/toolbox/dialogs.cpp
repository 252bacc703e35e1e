#include "platform/toolbox/dialogs.h"
#include "platform/drawing/theme.h"
#include "platform/screen/screen.h"
#include "platform/toolbox/dialog_items.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/port_painter.h"
#include "platform/toolbox/port_scopes.h"
#include "platform/toolbox/resources.h"
#include "platform/toolbox/text.h"
#include "platform/windows/modal.h"
#include "platform/windows/window.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace
{
constexpr OSType dialog_type = 0x444C4F47;    // 'DLOG'
constexpr OSType item_list_type = 0x4449544C; // 'DITL'
constexpr int16_t hidden_distance = 16384;

std::span<const uint8_t> bytes_of(Handle resource)
{
    return resource ? std::span<const uint8_t>(*resource, size_t(GetHandleSize(resource))) : std::span<const uint8_t>();
}

Handle text_handle(const std::string& text)
{
    const Handle handle = NewHandle(0);
    PtrAndHand(text.data(), handle, int64_t(text.size()));
    return handle;
}

// Templates are made for an ordinary display; dialogs are as large as the rest of the interface.

Rect scaled(const Rect& rect)
{
    return toolbox_rect(
        {theme::scaled(rect.left), theme::scaled(rect.top), theme::scaled(rect.right), theme::scaled(rect.bottom)});
}

Rect place_on_screen(const Rect& rect)
{
    const int width = theme::scaled(rect.right - rect.left), height = theme::scaled(rect.bottom - rect.top);
    const int edge = GetSystemMetrics(SM_CXFRAME), caption = GetSystemMetrics(SM_CYCAPTION) + edge;
    const SIZE desktop = screen_size();
    // The caption stays in sight whatever else does not fit.
    const int left = std::max(std::min((rect.left + rect.right - width) / 2, int(desktop.cx) - width - edge), edge);
    const int top = std::max(std::min((rect.top + rect.bottom - height) / 2, int(desktop.cy) - height - edge), caption);
    return toolbox_rect({left, top, left + width, top + height});
}

DialogItem make_item(DialogPtr dialog, const DialogItemTemplate& form)
{
    DialogItem item;
    item.rect = scaled(form.rect);
    item.kind = form.kind;
    item.resource = form.resource;
    if (item.IsText()) {
        item.handle = text_handle(form.text);
    } else if (item.IsControl()) {
        uint8_t title[256];
        wide_to_pascal(utf8_to_wide(form.text), title);
        const int16_t definition = item.Family() & 3;
        ControlRef control = definition == resCtrl
                                 ? GetNewControl(form.resource, dialog)
                                 : NewControl(dialog, &item.rect, title, true, 0, 0, 1, definition, 0);
        if (control && definition == resCtrl)
            (*control)->contrlRect = item.rect;
        item.handle = plain_handle(control);
    }
    return item;
}

void make_text_field(DialogRecord& dialog)
{
    const CurrentPort current(&dialog);
    const Rect nowhere{};
    dialog.textH = TENew(&nowhere, &nowhere);
    (*dialog.textH)->backColor = rgb_colour(theme::field);
    DisposeHandle((*dialog.textH)->hText); // an item's text takes its place
    (*dialog.textH)->hText = nullptr;
}
} // namespace

std::vector<DialogRecord*>& open_dialogs()
{
    static std::vector<DialogRecord*> dialogs;
    return dialogs;
}

DialogRecord* dialog_record(DialogPtr dialog)
{
    const auto& dialogs = open_dialogs();
    const auto found = std::find(dialogs.begin(), dialogs.end(), dialog);
    return found == dialogs.end() ? nullptr : *found;
}

DialogItem* dialog_item(DialogPtr dialog, int16_t item)
{
    DialogRecord* record = dialog_record(dialog);
    const bool exists = record && item >= 1 && size_t(item) <= record->items->list.size();
    return exists ? &record->items->list[size_t(item) - 1] : nullptr;
}

void InitDialogs(void*) {}

DialogPtr make_dialog(const DialogTemplate& form, const std::vector<DialogItemTemplate>& items, WindowPtr behind)
{
    auto* dialog = new DialogRecord{};
    uint8_t title[256];
    wide_to_pascal(utf8_to_wide(form.title), title);
    const Rect bounds = place_on_screen(form.bounds);
    if (!NewCWindow(dialog, &bounds, title, false, kDialogWindow, behind, form.close_box, 0)) {
        delete dialog;
        return nullptr;
    }
    dialog->windowKind = 2;
    dialog->backColor = rgb_colour(theme::face);
    dialog->textFont = systemFont;
    dialog->textSize = theme::text_size;
    dialog->textScale = int16_t(theme::scaled(100));
    dialog->items = new DialogItems;
    dialog->editField = -1;
    open_dialogs().push_back(dialog);
    for (const DialogItemTemplate& item : items)
        dialog->items->list.push_back(make_item(dialog, item));

    const auto& list = dialog->items->list;
    if (!list.empty() && list[0].IsButton())
        SetDialogDefaultItem(dialog, 1);
    if (list.size() > 1 && list[1].IsButton())
        SetDialogCancelItem(dialog, 2);
    const auto field =
        std::find_if(list.begin(), list.end(), [](const DialogItem& item) { return item.Family() == editText; });
    if (field != list.end()) {
        make_text_field(*dialog);
        focus_dialog_item(dialog, int16_t(field - list.begin() + 1), 0, 32767);
    }
    if (form.visible)
        MacShowWindow(dialog);
    return dialog;
}

DialogPtr GetNewDialog(int16_t id, void*, WindowPtr behind)
{
    const auto form = read_dialog_template(bytes_of(GetResource(dialog_type, id)));
    if (!form)
        return nullptr;
    const auto items = read_item_list(bytes_of(GetResource(item_list_type, form->items)));
    return items ? make_dialog(*form, *items, behind) : nullptr;
}

void DisposeDialog(DialogPtr window)
{
    DialogRecord* dialog = dialog_record(window);
    if (!dialog)
        return;
    end_presses_on(dialog->native);
    if (dialog->textH) {
        (*dialog->textH)->hText = nullptr;
        TEDispose(dialog->textH);
    }
    KillControls(dialog);
    for (const DialogItem& item : dialog->items->list)
        if (item.IsText())
            DisposeHandle(item.handle);
    std::erase(open_dialogs(), dialog);
    delete dialog->items;
    DisposeWindow(dialog);
    delete dialog;
}

// Items

void GetDialogItem(DialogPtr dialog, int16_t number, int16_t* kind, Handle* handle, Rect* rect)
{
    const DialogItem* item = dialog_item(dialog, number);
    const DialogItem none;
    if (!item)
        item = &none;
    if (kind)
        *kind = item->kind;
    if (handle)
        *handle = item->Family() == userItem ? reinterpret_cast<Handle>(item->draw) : item->handle;
    if (rect)
        *rect = item->rect;
}

void SetDialogItem(DialogPtr dialog, int16_t number, int16_t kind, Handle handle, const Rect* rect)
{
    DialogItem* item = dialog_item(dialog, number);
    if (!item)
        return;
    item->kind = kind;
    item->rect = *rect;
    if (item->Family() == userItem)
        item->draw = reinterpret_cast<UserItem>(handle);
    else
        item->handle = handle;
    if (item->IsControl() && handle)
        (*item->Control())->contrlRect = *rect;
}

void SetDialogItem(DialogPtr dialog, int16_t number, int16_t kind, UserItem draw, const Rect* rect)
{
    if (DialogItem* item = dialog_item(dialog, number)) {
        item->kind = kind;
        item->rect = *rect;
        item->draw = draw;
    }
}

int16_t CountDialogItems(DialogPtr dialog)
{
    const DialogRecord* record = dialog_record(dialog);
    return record ? int16_t(record->items->list.size()) : int16_t(0);
}

int16_t FindDialogItem(DialogPtr dialog, Point point)
{
    const DialogRecord* record = dialog_record(dialog);
    if (!record)
        return -1;
    // Frames and pictures lie behind what answers clicks, wherever they stand in the list.
    const auto rank = [point](const DialogItem& item) {
        return !MacPtInRect(point, &item.rect) ? 0 : !item.Enabled() ? 1 : item.IsControl() ? 3 : 2;
    };
    const auto& list = record->items->list;
    const auto found = std::ranges::max_element(list, {}, rank);
    return found == list.end() || rank(*found) == 0 ? int16_t(-1) : int16_t(found - list.begin());
}

std::wstring item_text(const DialogItem& item)
{
    return GetDialogItemText(item.handle);
}

std::wstring GetDialogItemText(Handle text)
{
    return text ? bytes_to_wide({reinterpret_cast<const char*>(*text), size_t(GetHandleSize(text))}) : std::wstring();
}

void GetDialogItemText(Handle text, PascalBuffer buffer)
{
    wide_to_pascal(GetDialogItemText(text), buffer);
}

void SetDialogItemText(Handle text, ConstPascal value)
{
    SetDialogItemText(text, pascal_to_wide(value));
}

void SetDialogItemText(Handle text, const std::wstring& value)
{
    if (!text)
        return;
    const std::string bytes = wide_to_utf8(value);
    SetHandleSize(text, int64_t(bytes.size()));
    if (MemError() != 0)
        return;
    std::memcpy(*text, bytes.data(), bytes.size());
    for (DialogRecord* dialog : open_dialogs()) {
        const auto& list = dialog->items->list;
        for (size_t i = 0; i < list.size(); ++i) {
            if (list[i].handle != text || !list[i].IsText())
                continue;
            if (dialog->textH && (*dialog->textH)->hText == text) {
                TECalText(dialog->textH);
                TESetSelect(0, int32_t(bytes.size()), dialog->textH);
            }
            if (dialog->visible)
                draw_dialog_item(dialog, int16_t(i + 1));
        }
    }
}

void SelectDialogItemText(DialogPtr dialog, int16_t item, int16_t from, int16_t to)
{
    focus_dialog_item(dialog, item, from, to);
}

namespace
{
// Where a hidden item stands tells that it is hidden.
void move_item(DialogPtr dialog, int16_t number, bool hide)
{
    DialogItem* item = dialog_item(dialog, number);
    if (!item || item->Hidden() == hide)
        return;
    const Rect place = item->rect;
    const auto distance = int16_t(hide ? hidden_distance : -hidden_distance);
    MacOffsetRect(&item->rect, distance, distance);
    if (item->IsControl() && item->handle)
        (*item->Control())->contrlRect = item->rect;
    if (!dialog->visible)
        return;
    if (!hide) {
        draw_dialog_item(dialog, number);
        return;
    }
    const CurrentPort current(dialog);
    const Rect with_frame = {int16_t(place.top - 4), int16_t(place.left - 4), int16_t(place.bottom + 4),
                             int16_t(place.right + 4)};
    EraseRect(item->Family() == editText ? &with_frame : &place);
}
} // namespace

void HideDialogItem(DialogPtr dialog, int16_t item)
{
    DialogRecord* record = dialog_record(dialog);
    const bool edited = record && record->textH && record->editField == item - 1;
    if (edited)
        TEDeactivate(record->textH);
    move_item(dialog, item, true);
    if (edited) { // its text may change, but shows nowhere
        (*record->textH)->destRect = (*record->textH)->viewRect = dialog_item(dialog, item)->rect;
        record->editField = -1;
    }
}

void ShowDialogItem(DialogPtr dialog, int16_t item)
{
    move_item(dialog, item, false);
}

namespace
{
void mark_default(DialogPtr dialog, int16_t item, bool is_default)
{
    const DialogItem* button = dialog_item(dialog, item);
    if (button && button->IsButton() && button->handle)
        (*button->Control())->isDefault = is_default;
}
} // namespace

void SetDialogDefaultItem(DialogPtr dialog, int16_t item)
{
    if (DialogRecord* record = dialog_record(dialog)) {
        mark_default(dialog, record->aDefItem, false);
        record->aDefItem = item;
        mark_default(dialog, item, true);
    }
}

void SetDialogCancelItem(DialogPtr dialog, int16_t item)
{
    if (DialogRecord* record = dialog_record(dialog))
        record->cancelItem = item;
}
