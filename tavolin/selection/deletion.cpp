#include "tavolin/selection/deletion.h"

#include "riplib/picture_database.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/hidden_layers.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/mask_values.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/document/thumbnail_cache.h"
#include "tavolin/document/wet_paint.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_dropping.h"
#include "tavolin/layers/layer_options.h"
#include "tavolin/layers/layer_removal.h"
#include "tavolin/layers/operation_target.h"
#include "tavolin/layers/plugin_layers.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/selection/erasing.h"
#include "tavolin/selection/path_records.h"
#include "tavolin/selection/selection_paths.h"
#include "tavolin/shapes/point_deletion.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/brush_feedback.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/selections.h"

#include <algorithm>
#include <vector>

namespace
{

constexpr uint16_t clear_opcode = 41, delete_opcode = 49, clear_mask_opcode = 142;
constexpr uint32_t transparent = 0xFF000000;

// Keeps what the layer covers. The selection tells how much of the colours stays.
void colour_selected_pixels(const canvas& document, picture& target, const Rect& area, uint32_t colour)
{
    std::vector<uint32_t> old(size_t(std::max(rect_width(area), 0))), mask(old.size()), row(old.size());
    const int count = int(old.size());
    for (int v = area.top; v < area.bottom; ++v) {
        document.pixels->pb_get_extended(v + target.origin_v, area.left + target.origin_h, count, mask.data());
        target.pixels->pb_get(v, area.left, count, old.data());
        std::ranges::fill(row, colour);
        merge_row_masked(row.data(), old.data(), mask.data(), count);
        target.pixels->pb_put(v, area.left, count, row.data());
    }
}

enum class Erased { Paint, Nothing, NotPossible };

Erased erased_if(bool changed)
{
    return changed ? Erased::Paint : Erased::Nothing;
}

// Scripts skip both commands where nothing is selected and no layer is current. An edited mask was cleared all the
// same, and has a command of its own.
bool clears_only_mask(const canvas& document)
{
    return !document.current_layer && !picture_has_selection(&document);
}

// To 255, as far as the selection allows.
Erased clear_mask(canvas& document, const MaskValues& mask)
{
    const bool selected = picture_has_selection(&document);
    const Rect whole = document.Whole();
    const Rect area = common_rect(mask.Place(), selected ? document.mask_bounds : whole);
    if (is_empty_rect(area))
        return Erased::Nothing;
    const uint16_t opcode = clears_only_mask(document) ? clear_mask_opcode : clear_opcode;
    return erased_if(change_mask_values(document, mask, area, int16_t(opcode), [selected](uint8_t value, int kept) {
        return selected ? std::max(value, uint8_t(255 - kept)) : uint8_t(255);
    }));
}

// Of the current layer, or of the document. Not possible: it has no pixels of its own.
Erased erase_pixels(canvas& document, uint16_t opcode)
{
    const OperationTarget found = get_operation_target(&document, true);
    cruiser* const current = document.current_layer;
    if (found.layer_target && !as_painted_layer(current))
        return Erased::NotPossible;
    picture* const target = found.layer_target ? dynamic_cast<picture*>(current) : &document;
    const Rect area = document.op_rect_layer;
    const ErasedPart part = picture_has_selection(&document) ? ErasedPart::Selected : ErasedPart::WholeRectangle;
    if (found.layer_target)
        prepare_undo_layer(&document, target, false, int16_t(opcode));
    else
        prepare_undo(&document, false, int16_t(opcode));
    undo_entry_alias_rect(area);
    bool changed = true;
    if (!found.layer_target)
        changed = erase_selected_area(document, document, area, document.paper_color, part);
    else if (preserves_transparency() && target->type == CruiserType::Image) { // others are drawn from their paint
        dry_within_step(*target);
        colour_selected_pixels(document, *target, area, document.paper_color);
        flatten_selected_relief(document, *target, area);
    } else
        changed = erase_selected_area(document, *target, area, transparent, part);
    if (found.layer_target)
        include_layer_content(static_cast<layer&>(*current));
    return erased_if(changed);
}

bool refuse_erasing(canvas& document)
{
    return ((picture_has_selection(&document) || MaskValues(document).Exist()) && refuse_locked_target(document)) ||
           !commit_before_erasing(document);
}

// What is painted now: a mask, a layer, or the document. Not possible: nothing is selected in it.
Erased erase_selected_pixels(canvas& document, uint16_t opcode)
{
    if (const MaskValues mask(document); mask.Exist())
        return clear_mask(document, mask);
    return picture_has_selection(&document) ? erase_pixels(document, opcode) : Erased::NotPossible;
}

void delete_layers(canvas& document)
{
    if (document.current_layer || is_script_playing())
        delete_selected_layers(document);
    else
        message_box_by_key("Nothing Chosen");
}

enum class Selection { Stays, Ends };
Erased erase_selection(canvas& document, uint16_t opcode, Selection selection)
{
    DocumentChange change(document);
    const Erased erased = erase_selected_pixels(document, opcode);
    if (erased == Erased::NotPossible)
        return erased;
    if (selection == Selection::Ends)
        end_selection(document);
    else if (erased == Erased::Nothing && !is_script_playing()) {
        message_box_by_key("Nothing Painted");
        return erased;
    }
    change.Redraw(document.op_rect);
    change.Finish();
    if (!MaskValues(document).Exist())
        remind_of_hidden_layer(document.current_layer ? *document.current_layer : document);
    return Erased::Paint;
}

void record_delete(bool by_button)
{
    record_script_opcode_word(delete_opcode, by_button);
}

// --- Scripts

constexpr BareScriptCommand clear_record = {"clear", clear_opcode,
                                            ScriptNeeds::Picture | ScriptNeeds::SelectionOrLayer};

bool clear_command(const ScriptCall& call)
{
    return run_bare_script_command(call, clear_record, clear_command, clear_selection_contents);
}

// "delete_btn" deletes layers only; and so did both before version 6, when a layer was current.
void play_delete(const ScriptCall& call)
{
    constexpr int16_t first_with_selections = 6;
    const bool older = call.node && call.node->script_version < first_with_selections;
    canvas& document = *current_document();
    const bool layers_only = call.header.word2 & 1 || (older && document.current_layer);
    const ScriptRecordingPause pause;
    layers_only ? delete_selected_layers(document) : delete_selection();
}

bool delete_command(const ScriptCall& call)
{
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword_unique("delete_btn", delete_command, true);
        register_script_keyword_unique("delete", delete_command, false);
        register_script_opcode(delete_opcode, delete_command, ScriptNeeds::Picture | ScriptNeeds::SelectionOrLayer);
        return true;
    case ScriptMode::ParseText:
        if (!call.text->ExpectEnd())
            return false;
        session_put_header(*call.session, {delete_opcode, call.first_mark, 8});
        return true;
    case ScriptMode::PrintText:
        return script_print_line(call.header.word2 & 1 ? "delete_btn" : "delete");
    case ScriptMode::PlayBack:
        play_delete(call);
        record_delete(call.header.word2 & 1);
        return true;
    case ScriptMode::Describe:
        return true;
    }
    return false;
}

constexpr ScriptRecordHeader whole_record = {control_short_opcode, 244, 8};

bool clear_picture_command(const ScriptCall& call)
{
    constexpr char keyword[] = "clear_picture";
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword(keyword, clear_picture_command);
        register_script_control(whole_record.word2, clear_picture_command, false);
        return true;
    case ScriptMode::ParseText:
        if (!call.text->ExpectEnd())
            return false;
        session_put_header(*call.session, whole_record);
        return true;
    case ScriptMode::PrintText:
        return script_print_line(keyword);
    case ScriptMode::PlayBack:
        clear_picture();
        return true;
    case ScriptMode::Describe:
        return true;
    }
    return false;
}

const ScriptCommands commands = {clear_command, delete_command, clear_picture_command};

} // namespace

void delete_selection()
{
    canvas* const document = current_document();
    if (!document || delete_points_of_tool(*document))
        return;
    if (current_tool_kind() == ToolKind::PathAdjuster && picture_has_selection(document) &&
        any_selection_path_on(document))
        return delete_picked_friskets(document);
    if (refuse_erasing(*document))
        return;
    if (current_tool_kind() == ToolKind::PathAdjuster)
        record_picked_paths(*document); // or what is played deletes them instead
    const bool only_mask = clears_only_mask(*document);
    if (erase_selection(*document, delete_opcode, Selection::Ends) == Erased::NotPossible) {
        delete_layers(*document);
        return;
    }
    only_mask ? record_script_opcode(clear_mask_opcode) : record_delete(false);
}

bool commit_before_erasing(canvas& document)
{
    cruiser* const current = document.current_layer;
    const bool shows_source = current && current->type == CruiserType::Image && !is_plain_image(*current);
    return !shows_source || is_script_playing() || layer_is_locked(*current) || !picture_has_selection(&document) ||
           MaskValues(document).Exist() || confirm_commit_dynamic_layer(current);
}

void cut_pixels(canvas& document, uint16_t opcode)
{
    DocumentChange change(document);
    if (erase_pixels(document, opcode) == Erased::NotPossible)
        return;
    end_selection(document);
    change.Redraw(document.op_rect);
    change.Finish();
}

void clear_selection_contents()
{
    canvas* const document = current_document();
    if (!document || delete_points_of_tool(*document) || refuse_erasing(*document))
        return;
    if (brush_creator_is_active()) // nobody chooses layers there
        drop_all_layers(document, true);
    const Erased erased = erase_selection(*document, clear_opcode, Selection::Stays);
    if (erased == Erased::NotPossible)
        delete_layers(*document);
    else if (erased == Erased::Paint)
        record_script_opcode(clears_only_mask(*document) ? clear_mask_opcode : clear_opcode);
}

bool clear_picture()
{
    canvas* const document = current_document();
    if (!document || !clear_document(*document))
        return false;
    record_script_header(whole_record);
    return true;
}

bool clear_document(canvas& document)
{
    const Rect whole = document.Whole();
    DocumentChange change(document);
    prepare_undo(&document, false, clear_opcode);
    undo_entry_alias_rect(whole);
    const bool had_selection = picture_has_selection(&document);
    end_selection(document); // with its rectangle, for Undo
    document.op_rect = whole;
    if (!erase_selected_area(document, document, whole, document.paper_color, ErasedPart::WholeRectangle) &&
        !had_selection)
        return false;
    forget_thumbnails(&document); // also while a layer is chosen
    change.Redraw(whole);
    change.Finish();
    return true;
}
