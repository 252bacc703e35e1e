#include "platform/toolbox/dialogs.h"
#include "platform/toolbox/text.h"
#include "tavolin/app/dialogs/dialog_placing.h"
#include "tavolin/commands/interface_state.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_attributes.h"
#include "tavolin/document/layer_script.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers_panel.h"
#include "tavolin/document/liquid_ink_layer.h"
#include "tavolin/document/modified.h"
#include "tavolin/interface/cursors.h"
#include "tavolin/scripts/undo_recorders.h"
#include "tavolin/scripts/undo_steps.h"
#include "tavolin/selection/layer_changes.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace
{

constexpr int16_t attributes_dialog = 128, ink_dialog = 542, attributes_step = 91;
enum AttributesItem : int16_t { kOk = 1, kCancel, kName, kLeft, kTop, kThreshold, kRelief };

// Open while it lives; the menus are grey meanwhile.
class AttributesDialog
{
public:
    AttributesDialog(const cruiser& object, const liquid_ink_layer* ink)
        : dialog(get_new_dialog_centered(ink ? ink_dialog : attributes_dialog))
    {
        if (!dialog)
            return;
        uint8_t text[256];
        wide_to_pascal(object.name.GetWide(), text);
        SetDialogItemText(ItemHandle(kName), text);
        WriteNumber(kLeft, object.bounds.left);
        WriteNumber(kTop, object.bounds.top);
        if (ink) {
            WriteReal(kThreshold, ink->surface.threshold);
            WriteReal(kRelief, ink->surface.relief);
        }
        SelectDialogItemText(dialog, kName, 0, 32767);
        SetDialogDefaultItem(dialog, kOk);
        SetDialogCancelItem(dialog, kCancel);
        MacShowWindow(dialog);
        set_cursor(cursor_arrow);
        set_menu_bar_modal(true);
    }
    ~AttributesDialog()
    {
        if (!dialog)
            return;
        DisposeDialog(dialog);
        set_menu_bar_modal(false);
    }
    AttributesDialog(const AttributesDialog&) = delete;
    AttributesDialog& operator=(const AttributesDialog&) = delete;

    bool IsConfirmed() const
    {
        int16_t item = dialog ? 0 : int16_t(kCancel);
        while (item != kOk && item != kCancel)
            ModalDialog(nullptr, &item);
        return item == kOk;
    }

    std::wstring Name() const { return pascal_to_wide(Text(kName).data()); }

    // What is no number leaves the layer where it is.
    int Number(int16_t item, int present) const
    {
        const std::array<uint8_t, 256> text = Text(item);
        const bool is_number =
            text[0] > 0 && std::all_of(text.begin() + 1, text.begin() + 1 + text[0],
                                       [](uint8_t digit) { return digit == '-' || (digit >= '0' && digit <= '9'); });
        int32_t number = present;
        if (is_number)
            StringToNum(text.data(), &number);
        return std::clamp(number, -32767, 32767);
    }

    float Real(int16_t item, float present, float least, float most) const
    {
        const std::array<uint8_t, 256> text = Text(item);
        const char* const digits = reinterpret_cast<const char*>(text.data() + 1);
        float number = present;
        std::from_chars(digits, digits + text[0], number);
        return std::isfinite(number) ? std::clamp(number, least, most) : present;
    }

private:
    Handle ItemHandle(int16_t item) const
    {
        Handle handle = nullptr;
        GetDialogItem(dialog, item, nullptr, &handle, nullptr);
        return handle;
    }

    void WriteNumber(int16_t item, int number)
    {
        uint8_t text[256];
        NumToString(number, text);
        SetDialogItemText(ItemHandle(item), text);
    }

    void WriteReal(int16_t item, float number)
    {
        uint8_t text[32];
        const int length = std::snprintf(reinterpret_cast<char*>(text + 1), sizeof text - 1, "%.4g", double(number));
        text[0] = uint8_t(length);
        SetDialogItemText(ItemHandle(item), text);
    }

    std::array<uint8_t, 256> Text(int16_t item) const
    {
        std::array<uint8_t, 256> text = {};
        GetDialogItemText(ItemHandle(item), text.data());
        return text;
    }

    const DialogPtr dialog;
};

struct NameAndPlace {
    std::wstring name;
    int dh, dv;
};

void change_layer(canvas& document, cruiser& object, const NameAndPlace& wanted)
{
    if (prepare_undo_kind(&document, UndoKind::LayerNameAndPlace, attributes_step, false))
        undo_entry_remember(object.name, [] { layers_changed(); });
    object.name = wanted.name;
    if (wanted.dh || wanted.dv) {
        note_layer_changed(&document, &object);
        offset_layer(&object, wanted.dh, wanted.dv);
        undo_entry_add_layer_offset(&object, int16_t(wanted.dh), int16_t(wanted.dv));
        note_layer_changed(&document, &object);
    }
    finish_undo_step();
    mark_document_modified(&document, true);
    layers_changed();
    record_layer_name_and_move(object, wanted.dh, wanted.dv);
}

} // namespace

void set_layer_name_and_move(canvas& document, cruiser& object, const std::wstring& name, int dh, int dv)
{
    change_layer(document, object, {name, dh, dv});
}

bool edit_layer_attributes(canvas& document, cruiser& object)
{
    NameAndPlace wanted;
    auto* const ink = dynamic_cast<liquid_ink_layer*>(&object);
    liquid_ink_layer::Surface surface;
    {
        const AttributesDialog dialog(object, ink);
        if (!dialog.IsConfirmed())
            return false;
        wanted = {dialog.Name(), dialog.Number(kLeft, object.bounds.left) - object.bounds.left,
                  dialog.Number(kTop, object.bounds.top) - object.bounds.top};
        if (ink) {
            surface = {dialog.Real(kThreshold, ink->surface.threshold, -0.5f, 2),
                       dialog.Real(kRelief, ink->surface.relief, 0, 10)};
        }
    }
    change_layer(document, object, wanted);
    if (ink && surface != ink->surface) {
        set_ink_surface(document, *ink, surface);
        record_ink_surface(*ink);
    }
    return true;
}

void layer_attributes_command()
{
    canvas* const document = current_document();
    if (document && document->current_layer)
        edit_layer_attributes(*document, *document->current_layer);
}
