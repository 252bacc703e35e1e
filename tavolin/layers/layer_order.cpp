#include "tavolin/layers/layer_order.h"

#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/modified.h"
#include "tavolin/layers/layer_attributes.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_rows.h"
#include "tavolin/layers/new_layers.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/shapes/point_selection.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_stack_entry.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/drawn_layers.h"
#include "tavolin/upcalls/scripted_work.h"

#include <algorithm>

namespace
{

constexpr uint16_t open_opcode = 92, group_opcode = 93, far_opcode = 94, near_opcode = 95;
constexpr int16_t group_name = 248; // string list 1

bool overlap(const Rect& a, const Rect& b)
{
    return a.left < b.right && a.top < b.bottom && b.left < a.right && b.top < a.bottom;
}

// The member above which the layer comes to stand, or the head of the list for its lowest place.
ListLink* place_for(cruiser_group& holder, cruiser& moved, LayerStep step)
{
    ListLink* const head = &holder.members;
    ListLink* at = nullptr;
    const Rect own = get_layer_bounds(moved);
    const auto overlaps = [&] { return overlap(get_layer_bounds(*static_cast<cruiser*>(at)), own); };
    switch (step) {
    case LayerStep::ToTop:
        return head->prev;
    case LayerStep::ToBottom:
        return head;
    case LayerStep::UpOne:
        at = moved.next;
        while (at != head && !overlaps())
            at = at->next;
        return at == head ? head->prev : at;
    case LayerStep::DownOne:
        at = moved.prev;
        while (at != head && !overlaps())
            at = at->prev;
        return at == head ? head : at->prev;
    }
    return head;
}

// None when it stands there already.
ListLink* new_place_of(cruiser& moved, LayerStep step)
{
    ListLink* const place = moved.holder ? place_for(*moved.holder, moved, step) : &moved;
    return place == &moved || place == moved.prev ? nullptr : place;
}

bool is_far(LayerStep step)
{
    return step == LayerStep::ToTop || step == LayerStep::ToBottom;
}

bool is_up(LayerStep step)
{
    return step == LayerStep::ToTop || step == LayerStep::UpOne;
}

// The group comes to stand where the uppermost of them is.
bool can_be_grouped(const std::vector<cruiser*>& grouped)
{
    int levels = 0;
    for (const cruiser* member : grouped)
        levels = std::max(levels, container_levels(*member));
    const cruiser_group* const holder = grouped.back()->holder;
    return holder && can_hold_levels(*holder, levels + 1);
}

void put_undoably(cruiser& moved, const LayerPlace& place)
{
    undo_entry_add_layer_move(&moved);
    put_layer(moved, place);
}

// Its members take its place, in their order; the uppermost becomes current.
void dissolve_group(canvas& document, cruiser_group& group)
{
    note_layer_changed(&document, &group);
    cruiser* uppermost = nullptr;
    for (cruiser& member : list_members<cruiser>(group.members)) {
        put_undoably(member, right_above(uppermost ? *uppermost : group));
        member.selected = true;
        uppermost = &member;
    }
    if (document.current_layer == &group)
        set_current_layer(&document, uppermost);
    undo_entry_add_removed_layer(&group);
}

void open_current_layer(bool open)
{
    canvas* const document = current_document();
    if (!document || !document->current_layer)
        return;
    record_script_opcode_word(open_opcode, open);
    open_group(*document, *document->current_layer, open);
}

// --- Script commands: two keywords share an opcode, and the record's value tells them apart.

struct OrderCommand {
    uint16_t opcode;
    const char* keywords[2]; // by the value
    void (*perform[2])();
};
constexpr OrderCommand order_commands[] = {
    {open_opcode,
     {"floating_close_group", "floating_open_group"},
     {[] { open_current_layer(false); }, [] { open_current_layer(true); }}},
    {group_opcode, {"floating_ungroup_items", "floating_group_items"}, {ungroup_layers_command, group_layers_command}},
    {far_opcode,
     {"floating_send_to_back", "floating_bring_to_front"},
     {[] { move_current_layer(LayerStep::ToBottom); }, [] { move_current_layer(LayerStep::ToTop); }}},
    {near_opcode,
     {"floating_backward_one", "floating_forward_one"},
     {[] { move_current_layer(LayerStep::DownOne); }, [] { move_current_layer(LayerStep::UpOne); }}},
};

template <size_t row>
bool order_command(const ScriptCall& call)
{
    constexpr const OrderCommand& command = order_commands[row];
    const int value = call.header.word2 & 1;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword_unique(command.keywords[1], order_command<row>, true);
        register_script_keyword_unique(command.keywords[0], order_command<row>, false);
        register_script_opcode(command.opcode, order_command<row>, ScriptNeeds::Picture | ScriptNeeds::CurrentLayer);
        return true;
    case ScriptMode::ParseText:
        if (!call.text->ExpectEnd())
            return false;
        session_put_header(*call.session, {command.opcode, call.first_mark, 8});
        return true;
    case ScriptMode::PrintText:
        return script_print_line(command.keywords[value]);
    case ScriptMode::PlayBack:
        command.perform[value]();
        return true;
    case ScriptMode::Describe:
        return true;
    }
    return false;
}

const ScriptCommands commands = {order_command<0>, order_command<1>, order_command<2>, order_command<3>};

} // namespace

bool can_move_layer(cruiser& moved, LayerStep step)
{
    return new_place_of(moved, step) != nullptr;
}

void move_layer(canvas& document, cruiser& moved, LayerStep step)
{
    ListLink* const place = new_place_of(moved, step);
    if (!place)
        return;
    DocumentChange change(document);
    prepare_undo_kind(&document, UndoKind::LayerOrder, int16_t(is_far(step) ? far_opcode : near_opcode), false);
    put_undoably(moved, {moved.holder, place});
    note_layer_changed(&document, &moved);
    change.IsDrawn();
    change.Finish();
}

bool group_selected_layers()
{
    canvas* const document = current_document();
    std::vector<cruiser*> grouped = document ? selected_layer_rows(*document) : std::vector<cruiser*>();
    cruiser_group* const group = grouped.empty() || !leave_out_locked_layers(grouped) || !can_be_grouped(grouped)
                                     ? nullptr
                                     : new_cruiser_group();
    if (!group)
        return false;
    std::wstring name_template;
    get_ind_string_w(name_template, 1, group_name);
    group->name = make_numbered_layer_name(document, name_template);

    DocumentChange change(*document);
    prepare_undo_kind(document, UndoKind::GroupMade, int16_t(group_opcode), false);
    put_layer(*group, right_above(*grouped.back()));
    undo_entry_add_object(group);
    for (cruiser* const member : grouped) {
        note_layer_changed(document, member);
        put_undoably(*member, top_of(*group));
        member->selected = false;
    }
    update_group_bounds(*group);
    set_current_layer(document, group);
    note_layer_changed(document, group);
    change.IsDrawn();
    change.Finish();
    return true;
}

bool ungroup_selected()
{
    canvas* const document = current_document();
    std::vector<cruiser*> groups = document ? selected_layer_rows(*document) : std::vector<cruiser*>();
    std::erase_if(groups, [](const cruiser* object) { return object->type != CruiserType::Group || object->open; });
    if (groups.empty() || !leave_out_locked_layers(groups))
        return false;
    DocumentChange change(*document);
    prepare_undo_layers(int16_t(group_opcode), document);
    if (undo_stack_entry* const step = open_undo_step()) // the command of both would name it "Group"
        step->display_name = StringTable::Instance().Lookup(L"ScriptExtName", L"Ungroup");
    for (cruiser* const group : groups)
        dissolve_group(*document, *static_cast<cruiser_group*>(group));
    change.IsDrawn();
    change.Finish();
    return true;
}

void select_all_layers()
{
    canvas* const document = current_document();
    if (!document)
        return;
    const SmallChange small(*document, UnsavedWork::None);
    for (cruiser& member : list_members<cruiser>(document->members))
        if (!member.selected) {
            select_layer(document, &member, true);
            select_points_with_layer(*document, member);
        }
    record_chosen_layers(*document);
    tell_document_changed(*document);
}

void deselect_all_layers()
{
    canvas* const document = current_document();
    if (!document)
        return;
    const SmallChange small(*document, UnsavedWork::None);
    clear_current_layer(document, true);
    unselect_all_layers(document);
    tell_document_changed(*document);
}

void toggle_layer_lock()
{
    canvas* const document = current_document();
    if (!document || !document->current_layer)
        return;
    cruiser& current = *document->current_layer;
    lock_layer(*document, current, !(current.flags & cruiser_flag::locked));
}

void move_current_layer(LayerStep step)
{
    canvas* const document = current_document();
    if (!document || !document->current_layer || refuse_locked_layer(document->current_layer))
        return;
    move_layer(*document, *document->current_layer, step);
    record_script_opcode_word(is_far(step) ? far_opcode : near_opcode, is_up(step));
}

void group_layers_command()
{
    if (group_selected_layers())
        record_script_opcode_word(group_opcode, 1);
}

void ungroup_layers_command()
{
    if (ungroup_selected())
        record_script_opcode_word(group_opcode, 0);
}
