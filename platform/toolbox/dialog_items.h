#pragma once

#include "platform/toolbox/dialog_templates.h"
#include "platform/toolbox/dialogs.h"

#include <string>
#include <vector>

// The inside of dialogs, for the files that make, draw and run them.

struct DialogItem {
    Rect rect{};
    int16_t kind = 0;        // DialogItemKind
    Handle handle = nullptr; // the control, or the text
    UserItem draw = nullptr;
    int16_t resource = 0; // of pictures

    int16_t Family() const { return kind & ~itemDisable; }
    bool IsControl() const { return (Family() & ~3) == ctrlItem; }
    bool IsButton() const { return Family() == ctrlItem + btnCtrl; }
    bool IsText() const { return Family() == statText || Family() == editText; }
    bool Enabled() const { return !(kind & itemDisable); }
    bool Hidden() const { return rect.top > 8192; }
    ControlRef Control() const { return reinterpret_cast<ControlRef>(handle); }
};

enum class AlertIcon : uint8_t { None, Note, Stop, Caution };

struct DialogItems {
    std::vector<DialogItem> list;
    int16_t focus = 0; // the control that has the keyboard; 0: the edit field
    AlertIcon icon = AlertIcon::None;
};

DialogRecord* dialog_record(DialogPtr dialog);           // null for other windows
DialogItem* dialog_item(DialogPtr dialog, int16_t item); // null when there is none
std::vector<DialogRecord*>& open_dialogs();

DialogPtr make_dialog(const DialogTemplate& form, const std::vector<DialogItemTemplate>& items, WindowPtr behind);

void draw_dialog_item(DialogPtr dialog, int16_t item);
std::wstring item_text(const DialogItem& item);
std::wstring with_parameters(std::wstring text); // "^0" to "^3" replaced

// Gives the keyboard to an edit field or control; `from` and `to` select in a field.
void focus_dialog_item(DialogPtr dialog, int16_t item, int16_t from, int16_t to);
void focus_next_item(DialogPtr dialog, bool backwards);
