#include "platform/renderer/impasto.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/base/toolbox/user_abort.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/owned_cruiser.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/layers/layer_copies.h"
#include "tavolin/layers/layer_flattening.h"
#include "tavolin/layers/layer_removal.h"
#include "tavolin/layers/operation_target.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/selection/clipboard.h"
#include "tavolin/selection/copies_in_scripts.h"
#include "tavolin/selection/deletion.h"
#include "tavolin/selection/lifting.h"
#include "tavolin/selection/system_clipboard.h"
#include "tavolin/text/text_commands.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/interface_state.h"

#include "riplib/picture_database.h"

#include <algorithm>
#include <vector>

// Cut, Copy and Copy Merged.

namespace
{

constexpr uint16_t cut_opcode = 37, copy_opcode = 38, copy_merged_opcode = 343;

struct CopiedArea {
    OperationTarget target;
    bool selected = false;
    LiftedArea lifted;
};

// What the commands act on. False: neither selected pixels nor a layer.
bool find_copied_area(canvas& document, CopiedArea& found)
{
    found.target = get_operation_target(&document, true);
    bool is_rect = false;
    found.selected = picture_has_selection(&document, &is_rect);
    found.lifted.masked = !is_rect;
    found.lifted.area = common_rect(document.op_rect, document.Whole());
    if (found.selected && is_empty_rect(found.lifted.area))
        return false;
    return found.selected || found.target.layer_target;
}

void take_attributes(const canvas& document, const cruiser* source, layer& copy)
{
    copy.resolution = document.resolution;
    copy.resolution_unit = document.resolution_unit;
    copy.width_unit = document.width_unit;
    copy.height_unit = document.height_unit;
    copy.resolution_display_unit = document.resolution_display_unit;
    if (!source) {
        copy.depth_method = database_ref_is_valid(copy.depth_plane);
        return;
    }
    const auto& from = static_cast<const layer&>(*source);
    copy.masking_on = from.masking_on;
    copy.masking_inverted = from.masking_inverted;
    copy.opacity = from.opacity;
    copy.composite_method = from.composite_method;
    copy.depth_method = from.depth_method;
}

void copy_selected_paths(const canvas& document, Point corner, frisket_list& paths)
{
    for (const frisket& path : list_members<frisket>(document.friskets))
        if (path.flags & frisket_flag::active)
            list_append(&paths, frisket_clone(path));
    offset_selected_friskets(paths, -corner.h * 65536, -corner.v * 65536);
}

void finish_clipboard_write(canvas& document, cruiser* copy, const CopiedArea& copied)
{
    clipboard_contents& clipboard = get_clipboard_contents();
    clipboard.Take(copy, &document);
    if (copied.selected && copied.lifted.masked) {
        clipboard.selection_is_mask = document.selection_is_mask;
        copy_selected_paths(document, {copy->bounds.top, copy->bounds.left}, clipboard.paths);
    }
    if (!is_script_playing()) // else what other programs see follows when the script has ended
        clipboard_was_filled();
    update_last_effect_items();
}

cruiser* copy_whole_layer(canvas& document)
{
    cruiser& current = *document.current_layer;
    const bool has_floaters = current.type == CruiserType::Image && is_container(current);
    cruiser* const copy = has_floaters ? layer_with_floaters(document, static_cast<const layer&>(current))
                                       : copy_layer_to_new_layer(&current);
    if (!copy && !user_abort_pressed())
        show_alert_message(message_out_of_memory);
    return copy;
}

cruiser* copy_selected_area(canvas& document, const CopiedArea& copied)
{
    cruiser* const source = copied.target.layer_target ? document.current_layer : nullptr;
    OwnedCruiser<layer> copy(
        lift_selected(document, source ? static_cast<picture&>(*source) : document, copied.lifted));
    if (!copy) {
        show_alert_message(message_nothing_changed);
        return nullptr;
    }
    take_attributes(document, source, *copy);
    return copy.release();
}

layer* copy_composite(canvas& document, const CopiedArea& copied)
{
    const Rect& area = copied.lifted.area;
    const int count = rect_width(area);
    layer* const copy = new_layer_for_rect(&document, area, clear_pixel);
    if (!copy) {
        show_alert_message(message_nothing_changed);
        return nullptr;
    }
    copy->opacity = 0xFFFF;
    copy->masking_on = true;
    take_attributes(document, nullptr, *copy);
    reset_impasto_row_cache();
    const bool may_be_clear = document.IsHidden();
    std::vector<uint32_t> row(static_cast<size_t>(count)), selection(row.size());
    for (int v = area.top; v < area.bottom; ++v) {
        composite_row(&document, v, area.left, count, row.data(), {.keep_transparency = may_be_clear});
        if (copied.selected && copied.lifted.masked)
            document.pixels->pb_get(v, area.left, count, selection.data());
        for (size_t i = 0; i < row.size(); ++i) {
            const uint32_t opacity = may_be_clear ? 255 - (row[i] >> 24) : 255, selected = 255 - (selection[i] >> 24);
            row[i] = (row[i] & 0xFFFFFF) | (255 - opacity * selected / 255) << 24;
        }
        copy->pixels->pb_put(v - copy->origin_v, area.left - copy->origin_h, count, row.data());
    }
    return copy;
}

// Of a layer. Recordings copy it all the same, and paste it.
bool is_clear_where_selected(const canvas& document, const CopiedArea& copied)
{
    if (!copied.selected || !copied.target.layer_target || !as_painted_layer(document.current_layer))
        return false;
    const auto& source = static_cast<const picture&>(*document.current_layer);
    const Rect& area = copied.lifted.area;
    std::vector<uint32_t> row(size_t(std::max(rect_width(area), 0))), selection(row.size());
    for (int v = area.top; v < area.bottom; ++v) {
        read_layer_row(&source, v - source.origin_v, area.left - source.origin_h, int(row.size()), row.data());
        if (copied.lifted.masked)
            document.pixels->pb_get_extended(v, area.left, int(row.size()), selection.data());
        if (!std::ranges::equal(row, selection, [](uint32_t pixel, uint32_t unselected) {
                return std::max(pixel, unselected) >> 24 == 0xFF;
            }))
            return false;
    }
    return true;
}

bool fill_clipboard(canvas& document)
{
    CopiedArea copied;
    const bool has_area = find_copied_area(document, copied);
    if (!is_script_playing() && is_clear_where_selected(document, copied)) {
        message_box_by_key("Nothing To Copy");
        return false;
    }
    if (!has_area)
        return false;
    const BusyCursor busy;
    clear_user_abort();
    empty_clipboard();
    const bool whole = !copied.selected || (copied.target.layer_target && !as_painted_layer(document.current_layer));
    cruiser* const copy = whole ? copy_whole_layer(document) : copy_selected_area(document, copied);
    if (copy)
        finish_clipboard_write(document, copy, copied);
    return copy;
}

// Takes away what was copied. An image layer without a selection stays, so that nobody cuts it by accident.
bool cut_pixels_or_layer(canvas& document)
{
    cruiser* const current = document.current_layer;
    const bool selected = picture_has_selection(&document);
    const bool has_pixels = !current || as_painted_layer(current);
    if (refuse_locked_layer(current))
        return false;
    if (has_pixels && !selected && (!current || current->type == CruiserType::Image))
        return false;
    if (!fill_clipboard(document))
        return false;
    if (has_pixels) {
        cut_pixels(document, cut_opcode);
        return true;
    }
    DocumentChange change(document);
    prepare_undo_layers(int16_t(cut_opcode), &document);
    remove_layer(&document, current, false);
    change.IsDrawn();
    change.Finish();
    return true;
}

} // namespace

bool copy_selection()
{
    canvas* const document = current_document();
    if (!document)
        return false;
    if (text_is_edited()) {
        copy_edited_text();
        return true;
    }
    if (!fill_clipboard(*document))
        return false;
    record_copy(copy_opcode);
    return true;
}

bool copy_merged()
{
    canvas* const document = current_document();
    CopiedArea copied;
    if (!document)
        return false;
    if (!find_copied_area(*document, copied) || is_empty_rect(copied.lifted.area)) {
        if (!is_script_playing()) // the layer lies beside the picture
            message_box_by_key("Nothing To Copy");
        return false;
    }
    const BusyCursor busy;
    empty_clipboard();
    layer* const copy = copy_composite(*document, copied);
    if (!copy)
        return false;
    finish_clipboard_write(*document, copy, copied);
    record_copy(copy_merged_opcode);
    return true;
}

bool cut_selection()
{
    canvas* const document = current_document();
    if (!document)
        return false;
    if (text_is_edited()) {
        cut_edited_text();
        return true;
    }
    if (!commit_before_erasing(*document))
        return false;
    bool done = false;
    {
        const ScriptRecordingPause one_record;
        done = cut_pixels_or_layer(*document);
    }
    update_last_effect_items();
    if (done)
        record_copy(cut_opcode);
    return done;
}
