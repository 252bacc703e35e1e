#include "tavolin/layers/layer_dropping.h"

#include "riplib/picture_database.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/toolbox/document_progress.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/rects.h"
#include "tavolin/document/selection.h"
#include "tavolin/document/thumbnail_cache.h"
#include "tavolin/layers/annotations.h"
#include "tavolin/layers/layer_flattening.h"
#include "tavolin/layers/layer_options.h"
#include "tavolin/layers/layer_rows.h"
#include "tavolin/layers/layer_script.h"
#include "tavolin/layers/shown_item.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_stack_entry.h"
#include "tavolin/upcalls/drawn_layers.h"
#include "tavolin/upcalls/selections.h"

#include <algorithm>

namespace
{

constexpr int16_t dropping_title = 345, dropping_all_title = 346;

constexpr BareScriptCommand drop_record = {"drop_command", 89, ScriptNeeds::Picture | ScriptNeeds::CurrentLayer};
constexpr BareScriptCommand drop_all_record = {"drop_all", 100, ScriptNeeds::Picture};

// What drops cover becomes the selection, when the painter wants that.
class DroppedSelection
{
public:
    explicit DroppedSelection(canvas& document) : m_document(document), m_is_wanted(drops_select())
    {
        if (!m_is_wanted)
            return;
        if (const undo_stack_entry* const step = open_undo_step(); step && step->target != &document)
            undo_entry_save_layer_pixels(
                {.target = &document, .rect = document.Whole(), .alias_now = true, .pixels = true});
        undo_entry_save_selection(&document);
        clear_picture_friskets(&document);
        Rect whole = document.Whole();
        clear_selection_mask_rect(&document, whole, false);
    }

    void Add(const cruiser& item, const Rect& bounds) const
    {
        const Rect area = common_rect(bounds, m_document.Whole());
        if (!m_is_wanted || is_empty_rect(area))
            return;
        const int count = rect_width(area);
        std::vector<uint32_t> dropped(count), selection(count);
        for (int v = area.top; v < area.bottom; ++v) {
            std::ranges::fill(dropped, 0xFFFFFFFF);
            composite_item_row(&m_document, item, v, area.left, count, dropped.data(), {true, true});
            m_document.pixels->pb_get(v, area.left, count, selection.data());
            for (int i = 0; i < count; ++i)
                selection[i] = std::min(selection[i] & 0xFF000000, dropped[i] & 0xFF000000);
            m_document.pixels->pb_put_alpha(v, area.left, count, selection.data());
        }
    }

    void Finish() const
    {
        if (!m_is_wanted)
            return;
        m_document.selection_is_rect = false;
        show_new_selection(&m_document);
    }

private:
    canvas& m_document;
    const bool m_is_wanted;
};

// With the pixels that it covers, and with the names of its colours.
void merge(canvas& document, cruiser& item, picture& target, const DroppedSelection& selection)
{
    const ShownItem shown(item, item.IsHidden());
    flatten_into(document, item, target);
    copy_annotations_of_shown(item, target);
    selection.Add(item, bounds_of_all(item));
}

// Without what is hidden, which may hold what is shown.
void merge_shown(canvas& document, cruiser& item, const DroppedSelection& selection)
{
    if (!item.IsHidden()) {
        merge(document, item, document, selection);
        return;
    }
    if (is_container(item))
        for (cruiser& member : list_members<cruiser>(static_cast<cruiser_group&>(item).members))
            merge_shown(document, member, selection);
}

void remember_current_layer(canvas& document)
{
    if (undo_stack_entry* const step = open_undo_step())
        step->other_layers.emplace(document);
}

void take_out(cruiser& item, bool undoable)
{
    cruiser_group* const holder = group_around(item);
    item.selected = false;
    if (undoable) {
        undo_entry_add_removed_layer(&item);
    } else {
        take_layer_out(item);
        release_cruiser(&item);
    }
    if (holder)
        update_group_bounds(*holder);
}

// Merges rows of the layers list, the lowest first. All are merged before the first one goes, so that a failure loses
// nothing.
enum class HiddenLayers { Merged, LeftOut };
bool drop_into_document(canvas& document, const std::vector<cruiser*>& dropped, bool undoable, int16_t name,
                        int16_t title, HiddenLayers hidden)
{
    const Rect whole = document.Whole();
    Rect area = {};
    for (cruiser* const item : dropped)
        area = united_areas(area, common_rect(bounds_of_all(*item), whole));
    DocumentChange change(document);
    if (undoable) {
        prepare_undo_rect(&document, drops_select() ? whole : area, name);
        remember_current_layer(document);
    }
    DocumentProgress progress(title, int64_t(dropped.size()));
    const DroppedSelection selection(document);
    for (cruiser* const item : dropped) {
        if (hidden == HiddenLayers::Merged)
            merge(document, *item, document, selection);
        else
            merge_shown(document, *item, selection);
        progress.Advance();
    }
    if (!set_current_layer(&document, nullptr))
        document.current_layer = nullptr;
    for (cruiser* const item : dropped)
        take_out(*item, undoable);
    selection.Finish();
    change.Finish();
    return true;
}

void warn_of_hidden_canvas(const canvas& document)
{
    if (document.IsHidden() && !is_script_playing())
        message_box_by_key("Dropped On Hidden Canvas");
}

constexpr const char* copy_keyword = "drop_copy"; // of a floater; the same opcode, with a mark

bool drop_command(const ScriptCall& call)
{
    const bool parses = call.mode == ScriptMode::ParseText;
    if (call.mode == ScriptMode::Register)
        register_script_keyword_unique(copy_keyword, drop_command, true);
    else if (parses ? call.first_mark : call.header.word2 & 1) {
        if (parses) {
            session_put_header(*call.session, {drop_record.opcode, 1, 8});
            return call.text->ExpectEnd();
        }
        if (call.mode == ScriptMode::PrintText)
            return script_print_line(copy_keyword);
        if (call.mode == ScriptMode::PlayBack) {
            canvas& document = *current_document();
            drop_copy(document, *document.current_layer);
        }
        return true;
    }
    return run_bare_script_command(call, drop_record, drop_command, drop_and_record);
}

bool drop_everything_command(const ScriptCall& call)
{
    return run_bare_script_command(call, drop_all_record, drop_everything_command, drop_all_command);
}

const ScriptCommands commands = {drop_command, drop_everything_command};

} // namespace

bool drop_layer(canvas* document, cruiser* floater, bool keep)
{
    if (!floater)
        floater = document->current_layer;
    layer* const holder = floater ? floats_on(*floater) : nullptr;
    if (!holder || floater->type != CruiserType::Image || layer_is_locked(*floater))
        return false;
    layer& target = *holder;
    note_layer_changed(document, floater);
    DocumentChange change(*document);
    prepare_undo_layer(document, &target, false, int16_t(drop_record.opcode));
    undo_entry_alias_rect(moved_rect(floater->bounds, -target.origin_h, -target.origin_v));
    remember_current_layer(*document);
    const DroppedSelection selection(*document);
    merge(*document, *floater, target, selection);
    if (!keep) {
        if (!set_current_layer(document, &target))
            document->current_layer = &target;
        take_out(*floater, true);
    }
    selection.Finish();
    include_layer_content(target);
    forget_thumbnails(&target); // also where the floater stays, and is the current one
    change.Finish();
    return true;
}

void drop_copy(canvas& document, cruiser& floater)
{
    if (drop_layer(&document, &floater, true))
        record_script_opcode_word(drop_record.opcode, 1);
}

bool drop_selected_layers(canvas* document, bool undoable)
{
    if (!document->current_layer)
        return false;
    if (drop_layer(document, nullptr, false))
        return true;
    std::vector<cruiser*> dropped = selected_layer_rows(*document);
    return !dropped.empty() && leave_out_locked_layers(dropped) &&
           drop_into_document(*document, dropped, undoable, int16_t(drop_record.opcode), dropping_title,
                              HiddenLayers::Merged);
}

void drop_all_layers(canvas* document, bool undoable)
{
    std::vector<cruiser*> dropped;
    for (cruiser& member : list_members<cruiser>(document->members))
        dropped.push_back(&member);
    if (!dropped.empty())
        drop_into_document(*document, dropped, undoable, int16_t(drop_all_record.opcode), dropping_all_title,
                           HiddenLayers::LeftOut);
}

void merge_without_trace(canvas& document, cruiser& item)
{
    DocumentChange change(document);
    flatten_into(document, item, document);
    copy_annotations_of_shown(item, document);
    const cruiser* const current = document.current_layer;
    const bool was_current = current == &item || (current && holds(item, *current));
    if (was_current && !set_current_layer(&document, nullptr))
        document.current_layer = nullptr;
    take_out(item, false);
    change.Finish();
}

void drop_current_floater(canvas& document)
{
    if (document.current_layer && drop_layer(&document, nullptr, false))
        record_script_opcode(drop_record.opcode);
}

void drop_floaters(canvas& document)
{
    cruiser& current = *document.current_layer;
    const auto* const holder = dynamic_cast<const cruiser_group*>(&current);
    if (!holder || list_is_empty(&holder->members))
        return drop_current_floater(document);
    auto& floater = static_cast<cruiser&>(*holder->members.prev);
    if (layer_is_locked(floater))
        return;
    record_floating_select(document, &floater); // scripts drop the current layer
    if (drop_layer(&document, &floater, false))
        record_script_opcode(drop_record.opcode);
    else
        record_floating_select(document, &current);
}

void drop_and_record()
{
    canvas* const document = current_document();
    if (!document || !drop_selected_layers(document, true))
        return;
    record_script_opcode(drop_record.opcode);
    if (!document->current_layer)
        warn_of_hidden_canvas(*document);
}

void drop_and_select_command()
{
    set_drop_with_mask(true);
    drop_and_record();
    set_drop_with_mask(false);
}

void drop_all_command()
{
    canvas* const document = current_document();
    if (!document)
        return;
    bool is_locked = false;
    for_each_layer_and_group_in(
        *document, [&](const cruiser& item) { is_locked = is_locked || item.flags & cruiser_flag::locked; });
    if (is_locked)
        return;
    drop_all_layers(document, true);
    record_script_opcode(drop_all_record.opcode);
    warn_of_hidden_canvas(*document);
}
