#include "tavolin/selection/feathering.h"

#include "bristlon/shared/fixed_math.h"
#include "riplib/picture_database.h"
#include "tavolin/base/dialogs/dialog_handler.h"
#include "tavolin/base/dialogs/edit_control_helper.h"
#include "tavolin/base/dialogs/number_items.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/mask_values.h"
#include "tavolin/document/pixels/box_blur.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/row_bands.h"
#include "tavolin/document/selection.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/selections.h"

#include <algorithm>
#include <cstdio>
#include <optional>
#include <vector>

namespace
{

constexpr uint16_t feather_opcode = 112;
constexpr int32_t record_length = 12;
constexpr double greatest_radius = 127, greatest_in_dialog = 50;
constexpr int16_t too_far = 403; // message
constexpr int16_t interface_texts = 400;

class FeatherDialog : public CDialogHandler
{
public:
    FeatherDialog(int16_t title, Fixed start) : CDialogHandler({.dialog = dialog_id})
    {
        if (!IsOpen())
            return;
        uint8_t text[256];
        get_ind_string(text, interface_texts, title);
        SetWTitle(Dialog(), text);
        m_fields.AddRealField(radius_item, {0, greatest_in_dialog, 0.5}, {nullptr, nullptr, 0});
        set_item_text_fixed(ItemHandle(radius_item), start / 65536.0, 2);
        SelectDialogItemText(Dialog(), radius_item, 0, whole_text);
    }

    Fixed Radius() const { return nearest_fixed(m_radius); }

private:
    static constexpr int16_t dialog_id = 191, radius_item = 3, whole_text = 32767;

    bool FilterKey(uint8_t, const EventRecord& event) override { return m_fields.HandleArrowKey(radius_item, event); }

    bool Accept() override
    {
        const bool is_number = get_item_real_checked(ItemHandle(radius_item), m_radius, 0, greatest_radius, true);
        if (is_number && m_radius <= greatest_in_dialog)
            return true;
        if (is_number)
            show_alert_message(too_far);
        SelectDialogItemText(Dialog(), radius_item, 0, whole_text);
        return false;
    }

    double m_radius = 0;
    EditControlHelper m_fields{Dialog()};
};

void record_feather(bool of_channel, Fixed radius)
{
    record_script_header({feather_opcode, of_channel, record_length});
    record_script_long(radius);
}

// "feather_selection" and "feather_mask"
bool feather_command(const ScriptCall& call)
{
    Fixed radius = 0;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword_unique("feather_selection", feather_command, false);
        register_script_keyword_unique("feather_mask", feather_command, true);
        register_script_opcode(feather_opcode, feather_command, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        if (!call.text->ReadFixed("feather", radius, 0, greatest_radius) || !call.text->ExpectEnd())
            return false;
        session_put_header(*call.session, {feather_opcode, call.first_mark, record_length});
        session_put_long(*call.session, radius);
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    default:
        break;
    }
    if (!session_get_long(*call.session, radius))
        return false;
    const bool of_channel = call.header.word2 & 1;
    if (call.mode == ScriptMode::PrintText) {
        char line[60];
        std::snprintf(line, sizeof line, "feather_%s feather %7.3f", of_channel ? "mask" : "selection",
                      radius / 65536.0);
        return script_print_line(line);
    }
    (of_channel ? feather_current_channel : feather_selection)(current_document(), radius);
    return true;
}

const ScriptCommands commands = {feather_command};

void ask_and_feather(canvas& document, int16_t title, void (*feather)(canvas* document, Fixed radius))
{
    static Fixed radius = 3 * 0x10000;
    FeatherDialog dialog(title, radius);
    if (!dialog.IsOpen() || !dialog.RunModal())
        return;
    radius = dialog.Radius();
    feather(&document, radius);
}

} // namespace

void feather_selection(canvas* document, Fixed radius)
{
    if (!picture_has_selection(document))
        return;
    const BusyCursor busy;
    DocumentChange change(*document);
    prepare_undo_selection(document, int16_t(feather_opcode));
    clear_picture_friskets(document);
    const Rect selected = document->mask_bounds;
    ByteArea mask(common_rect(box_blur_reach(selected, radius), document->Whole()));
    const int left = mask.bounds.left, width = rect_width(mask.bounds);
    const RowBands bands(mask.bounds);
    bands.ForEach([&](size_t, int first, int end) {
        std::vector<uint32_t> row(size_t(width), 0);
        for (int v = first; v < end; ++v) {
            document->pixels->pb_get(v, left, width, row.data());
            std::ranges::transform(row, mask.Row(v), [](uint32_t pixel) { return uint8_t(pixel >> 24); });
        }
    });
    box_blur(mask, selected, radius);
    bands.ForEach([&](size_t, int first, int end) {
        std::vector<uint32_t> row(size_t(width), 0);
        for (int v = first; v < end; ++v) {
            std::transform(mask.Row(v), mask.Row(v) + width, row.begin(),
                           [](uint8_t value) { return uint32_t(value) << 24; });
            document->pixels->pb_put_alpha(v, left, width, row.data());
        }
    });
    document->selection_is_rect = false;
    show_new_selection(document);
    change.IsDrawn();
    change.Finish();
    record_feather(false, radius);
}

void feather_current_channel(canvas* document, Fixed radius)
{
    const std::optional<MaskValues> values = document ? std::optional<MaskValues>(*document) : std::nullopt;
    if (!values || !values->Exist() || refuse_locked_target(*document))
        return;
    const BusyCursor busy;
    const Rect place = values->Place();
    DocumentChange change(*document);
    prepare_undo_of_mask(*document, place, int16_t(feather_opcode));
    ByteArea mask(place);
    for (int v = place.top; v < place.bottom; ++v)
        values->Read(v, place.left, rect_width(place), mask.Row(v));
    box_blur(mask, place, radius);
    for (int v = place.top; v < place.bottom; ++v)
        values->Write(v, place.left, rect_width(place), mask.Row(v));
    change.Finish();
    record_feather(true, radius);
}

void feather_selection_command(canvas& document)
{
    constexpr int16_t title = 237;
    if (picture_has_selection(&document))
        ask_and_feather(document, title, feather_selection);
}

void feather_channel_command(canvas& document)
{
    constexpr int16_t title = 66;
    if (MaskValues(document).Exist())
        ask_and_feather(document, title, feather_current_channel);
}
