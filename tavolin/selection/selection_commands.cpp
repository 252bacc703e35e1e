#include "tavolin/selection/selection_commands.h"

#include "riplib/picture_database.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/modified.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/text/text_commands.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/selections.h"

#include <algorithm>
#include <vector>

namespace
{

constexpr BareScriptCommand deselect_record = {"remove_selection", 327, ScriptNeeds::Picture};
constexpr BareScriptCommand reselect_record = {"reselect", 328, ScriptNeeds::Picture};
constexpr BareScriptCommand invert_record = {"invert_selection", 279,
                                             ScriptNeeds::Picture | ScriptNeeds::SelectionOrLayer};

bool deselect_command(const ScriptCall& call)
{
    return run_bare_script_command(call, deselect_record, deselect_command, deselect);
}

bool reselect_command(const ScriptCall& call)
{
    return run_bare_script_command(call, reselect_record, reselect_command, reselect);
}

bool invert_command(const ScriptCall& call)
{
    return run_bare_script_command(call, invert_record, invert_command, invert_selection);
}

bool stands(const canvas& document, const saved_selection& removed)
{
    if (!document.selection_active || document.selection_is_rect != removed.is_rect ||
        document.selection_is_mask != removed.is_mask || document.selection_from_paths != removed.from_paths ||
        document.mask_bounds != removed.mask_bounds || !database_ref_is_valid(removed.mask))
        return false;
    const Rect& area = removed.area;
    const int count = rect_width(area);
    std::vector<uint32_t> pixels(rect_width(area)), kept(rect_width(area));
    for (int v = area.top; v < area.bottom; ++v) {
        document.pixels->pb_get(v, area.left, count, pixels.data());
        removed.mask->pb_get(v - area.top, 0, count, kept.data());
        if (!std::ranges::equal(pixels, kept, [](uint32_t a, uint32_t b) { return a >> 24 == b >> 24; }))
            return false;
    }
    return true;
}

const ScriptCommands commands = {deselect_command, reselect_command, invert_command};

} // namespace

void select_all()
{
    canvas* const document = current_document();
    if (!document || select_all_edited_text())
        return;
    make_rectangle_selection(document, document->Whole(), SelectionMode::Replace);
}

void select_visible_area()
{
    canvas* const document = current_document();
    if (!document || !document->GetView() || document->view_state.rotation != 0)
        return;
    const Rect shown = common_rect(document->WindowToPictureRect(document->view_state.visible_rect), document->Whole());
    if (!is_empty_rect(shown))
        make_rectangle_selection(document, shown, SelectionMode::Replace);
}

void select_nothing(canvas* document)
{
    if (!picture_has_selection(document))
        return;
    remove_selection(*document, int16_t(deselect_record.opcode));
    record_deselection();
}

void deselect()
{
    select_nothing(current_document());
}

void remove_selection(canvas& document, int16_t step_name)
{
    const SmallChange small(document, UnsavedWork::Selection);
    DocumentChange change(document);
    prepare_undo_selection(&document, step_name);
    document.removed_selection = capture_selection(&document, false);
    {
        const ScriptRecordingPause one_record;
        clear_selection(&document);
        forget_selection(&document);
    }
    change.Finish();
}

void record_deselection()
{
    record_script_opcode(deselect_record.opcode);
}

bool can_reselect(const canvas& document)
{
    return selection_can_return(document) &&
           !(document.removed_selection && stands(document, *document.removed_selection));
}

void reselect()
{
    canvas* const document = current_document();
    if (!document || !can_reselect(*document))
        return;
    const SmallChange small(*document, UnsavedWork::Selection);
    DocumentChange change(*document);
    prepare_undo_selection(document, int16_t(reselect_record.opcode));
    if (!ended_selection_stands(*document)) {
        Rect whole = document->Whole();
        clear_selection_mask_rect(document, whole, false);
        restore_selection(*document->removed_selection);
    }
    if (any_selection_path_marked(document))
        show_path_selection(document);
    else
        show_new_selection(document);
    if (document->selection_is_rect)
        document->op_rect = document->mask_bounds;
    change.IsDrawn();
    change.Finish();
    record_script_opcode(reselect_record.opcode);
}

void invert_selection(canvas& document)
{
    if (!picture_has_selection(&document))
        return;
    DocumentChange change(document);
    prepare_undo_selection(&document, int16_t(invert_record.opcode));
    clear_picture_friskets(&document);
    std::vector<uint32_t> pixels(size_t(document.width));
    for (int row = 0; row < document.height; ++row) {
        document.pixels->pb_get(row, 0, document.width, pixels.data());
        for (uint32_t& pixel : pixels)
            pixel ^= 0xFF000000;
        document.pixels->pb_put_alpha(row, 0, document.width, pixels.data());
    }
    document.selection_is_rect = false;
    show_new_selection(&document);
    change.IsDrawn();
    change.Finish();
    record_script_opcode(invert_record.opcode);
}
