#include "platform/toolbox/dialog_items.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/port.h"

// Pop-up lists that take the place of a dialog's item. Their texts are those of a menu, which stays with its owner.

namespace
{
ControlRef combo_box(DialogPtr dialog, int16_t number)
{
    const DialogItem* item = dialog_item(dialog, number);
    const bool is_combo = item && item->IsControl() && item->handle && (*item->Control())->contrlMenu;
    return is_combo ? item->Control() : nullptr;
}
} // namespace

void Qmw_BuildComboBox(DialogPtr dialog, int16_t number, MenuHandle menu, int16_t choice)
{
    DialogItem* item = dialog_item(dialog, number);
    if (!item || !menu)
        return;
    if (!combo_box(dialog, number)) {
        const int16_t passive = item->kind & itemDisable;
        item->kind = int16_t(ctrlItem + resCtrl + passive);
        item->handle = plain_handle(NewControl(dialog, &item->rect, nullptr, false, choice, 0, 0, popupMenuProc, 0));
        item->draw = nullptr;
    }
    ControlRecord& control = **item->Control();
    control.contrlMenu = menu;
    control.contrlValue = choice;
    ShowControl(item->Control());
}

void Qmw_SetComboBoxSelect(DialogPtr dialog, int16_t item, int16_t choice)
{
    if (const ControlRef control = combo_box(dialog, item))
        SetControlValue(control, choice);
}

int16_t Qmw_GetComboBoxSelect(DialogPtr dialog, int16_t item)
{
    const ControlRef control = combo_box(dialog, item);
    return control ? GetControlValue(control) : int16_t(0);
}

void Qmw_EnableControl(DialogPtr dialog, int16_t number, bool enable)
{
    const DialogItem* item = dialog_item(dialog, number);
    if (item && item->IsControl() && item->handle)
        HiliteControl(item->Control(), enable ? int16_t(0) : int16_t(kDisabledPart));
}
