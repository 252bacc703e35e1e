#include "platform/drawing/theme.h"
#include "platform/screen/answers.h"
#include "platform/toolbox/dialog_items.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/port_graphics.h"
#include "platform/toolbox/resources.h"
#include "platform/toolbox/text.h"
#include "platform/windows/native_window.h"

#include <algorithm>
#include <cstring>

namespace
{
constexpr OSType alert_type = 0x414C5254;     // 'ALRT'
constexpr OSType item_list_type = 0x4449544C; // 'DITL'

// Makes room for texts that need more lines than the template has: what stands below moves down. A single text gives
// back what it doesn't need beside the icon.
void fit_texts(DialogTemplate& form, std::vector<DialogItemTemplate>& items)
{
    NativeFont font;
    font.size = theme::text_size;
    constexpr int icon_height = 36;
    const auto is_text = [](const DialogItemTemplate& item) { return (item.kind & ~itemDisable) == statText; };
    const bool may_shrink = std::ranges::count_if(items, is_text) == 1;
    int growth = 0;
    for (DialogItemTemplate& item : items) {
        if (!is_text(item))
            continue;
        const auto width = float(item.rect.right - item.rect.left);
        const int height = measure_text(with_parameters(utf8_to_wide(item.text)), font, width).cy;
        const int room = item.rect.bottom - item.rect.top;
        const int missing = std::max(height, may_shrink ? std::min(icon_height, room) : room) - room;
        for (DialogItemTemplate& other : items)
            if (other.rect.top >= item.rect.bottom)
                MacOffsetRect(&other.rect, 0, int16_t(missing));
        item.rect.bottom = int16_t(item.rect.bottom + missing);
        growth += missing;
        if (may_shrink && height < icon_height) // a line beside the icon's middle
            item.rect.top = int16_t(item.rect.top + (item.rect.bottom - item.rect.top - height) / 2);
    }
    form.bounds.top = int16_t(std::max(form.bounds.top - growth / 2, 0));
    form.bounds.bottom = int16_t(form.bounds.bottom + growth - growth / 2);
}

int16_t run_alert(int16_t id, AlertIcon icon, ModalFilter filter)
{
    if (const auto answer = take_queued_answer(Question::Alert))
        return int16_t(answer->number);
    const Handle resource = GetResource(alert_type, id);
    if (!resource || GetHandleSize(resource) < 10)
        return -1;
    DialogTemplate form;
    std::memcpy(&form.bounds, *resource, 8);
    std::memcpy(&form.items, *resource + 8, 2);
    const Handle list = GetResource(item_list_type, form.items);
    auto items = list ? read_item_list({*list, size_t(GetHandleSize(list))}) : std::nullopt;
    if (!items)
        return -1;
    fit_texts(form, *items);
    if (const HWND frame = window_system().main_frame)
        form.title = wide_to_utf8(title_without_document(*frame));

    const DialogPtr dialog = make_dialog(form, *items, nullptr);
    if (!dialog)
        return -1;
    dialog_record(dialog)->items->icon = icon;
    GrafPort* const previous = qd.thePort;
    MacShowWindow(dialog);
    int16_t item = 0;
    while (!dialog_item(dialog, item) || !dialog_item(dialog, item)->IsButton())
        ModalDialog(filter, &item);
    DisposeDialog(dialog);
    qd.thePort = previous;
    return item;
}
} // namespace

int16_t Alert(int16_t id, ModalFilter filter)
{
    return run_alert(id, AlertIcon::None, filter);
}

int16_t NoteAlert(int16_t id, ModalFilter filter)
{
    return run_alert(id, AlertIcon::Note, filter);
}

int16_t StopAlert(int16_t id, ModalFilter filter)
{
    return run_alert(id, AlertIcon::Stop, filter);
}

int16_t CautionAlert(int16_t id, ModalFilter filter)
{
    return run_alert(id, AlertIcon::Caution, filter);
}
