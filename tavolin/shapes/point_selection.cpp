#include "tavolin/shapes/point_selection.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/current_layer.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/layers/layer_attributes.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_script.h"
#include "tavolin/scripts/number_commands.h"
#include "tavolin/scripts/script_storage.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/shapes/point_paths.h"
#include "tavolin/shapes/shape_edit.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/drawn_layers.h"

#include <algorithm>

namespace
{

constexpr char selected_before[] = "selected points"; // what a session keeps until it has told them
constexpr BareScriptCommand scan_record = {"control_point_scan", 255, ScriptNeeds::Picture};
constexpr ScriptNumberField move_fields[] = {{"delta_x", ScriptNumber::Fixed}, {"delta_y", ScriptNumber::Fixed}};
constexpr NumberScriptCommand move_record = {"control_point_move", 196, ScriptNeeds::Picture, move_fields};

template <class Test>
bool any_point(const shape& layer, const Test& test)
{
    bool found = false;
    for_each_outline(layer, [&](const shape& outline) { found |= std::ranges::any_of(outline.points, test); });
    return found;
}

void set_selection(canvas& document, cruiser& object, uint32_t selection)
{
    if (object.type == CruiserType::Shape) {
        auto& layer = static_cast<shape&>(object);
        if (selection || shape_has_selection(layer))
            note_layer_changed(&document, &layer);
        for_each_outline(layer, [&](shape& outline) {
            for (ShapePoint& point : outline.points)
                point.flags = (point.flags & ~point_flag::any_selection) | selection;
        });
    } else if (is_container(object)) {
        for (cruiser& member : list_members<cruiser>(static_cast<cruiser_group&>(object).members))
            set_selection(document, member, selection);
    }
}

bool has_selection_in(cruiser& object)
{
    if (object.type == CruiserType::Shape)
        return shape_has_selection(static_cast<shape&>(object));
    bool found = false;
    if (is_container(object))
        for_each_shape_in(static_cast<cruiser_group&>(object),
                          [&](const shape& member) { found = found || shape_has_selection(member); });
    return found;
}

// Some points of its shapes, but not all.
bool has_single_points(cruiser_group& group)
{
    bool any = false, all = true;
    for_each_shape_in(group, [&](const shape& member) {
        any |= shape_has_selection(member);
        all &= shape_all_points_selected(member);
    });
    return any && !all;
}

// Only some of what the group holds: its row cannot stand for that.
bool is_selected_in_part(cruiser_group& group)
{
    return holds_only_shapes(group) ? has_single_points(group) : has_selection_in(group);
}

bool has_points_of_all(cruiser& object)
{
    return has_selection_in(object) &&
           !(object.type == CruiserType::Group && is_selected_in_part(static_cast<cruiser_group&>(object)));
}

// Answers whether a selected point was found. A closed group stands for the shapes in it.
bool select_by_points(cruiser_group& holder, bool is_shown)
{
    bool any = false;
    for (cruiser& member : list_members<cruiser>(holder.members)) {
        const bool is_shape = member.type == CruiserType::Shape;
        const bool is_closed = member.type == CruiserType::Group && !member.open;
        const bool has_points = is_shape ? shape_has_selection(static_cast<shape&>(member))
                                         : is_container(member) && select_by_points(static_cast<cruiser_group&>(member),
                                                                                    is_shown && !is_closed);
        member.selected = has_points && is_shown && (is_shape || is_closed);
        any |= has_points;
    }
    return any;
}

bool script_control_point_scan(const ScriptCall& call)
{
    return run_bare_script_command(call, scan_record, script_control_point_scan, [] {
        select_layers_by_points(*current_document());
        record_script_opcode(scan_record.opcode);
    });
}

bool script_control_point_move(const ScriptCall& call)
{
    return run_number_script_command(call, move_record, script_control_point_move, [](ScriptNumbers values) {
        move_selected_points_by(*current_document(), {values[0], values[1]});
    });
}

const ScriptCommands commands = {script_control_point_scan, script_control_point_move};

} // namespace

std::vector<SelectedPoint> selected_points(canvas& document)
{
    std::vector<SelectedPoint> found;
    for_each_shape_in(document, [&](shape& layer) {
        if (layer.flags & cruiser_flag::locked)
            return;
        for_each_outline(layer, [&](shape& outline) {
            for (int i = 0; i < int(outline.points.size()); ++i)
                if (outline.points[size_t(i)].flags & point_flag::selected)
                    found.push_back({&layer, &outline, i});
        });
    });
    return found;
}

bool keys_reach_points(canvas& document)
{
    if (!is_shape_tool(current_tool_kind()) || selected_points(document).empty())
        return false;
    bool all = true;
    for_each_selected_layer_in(
        document,
        [&](cruiser& object) { all = all && (object.flags & cruiser_flag::locked || has_points_of_all(object)); },
        false);
    return all;
}

std::vector<shape*> selected_shapes(canvas& document)
{
    std::vector<shape*> found;
    for_each_selected_layer_in(
        document,
        [&](cruiser& object) {
            if (object.type == CruiserType::Shape)
                found.push_back(&static_cast<shape&>(object));
            else if (is_container(object))
                for_each_shape_in(static_cast<cruiser_group&>(object),
                                  [&](shape& member) { found.push_back(&member); });
        },
        false);
    return found;
}

std::vector<shape*> unlocked_selected_shapes(canvas& document)
{
    std::vector<shape*> shapes = selected_shapes(document);
    std::erase_if(shapes, [](const shape* object) { return object->flags & cruiser_flag::locked; });
    return shapes;
}

bool shape_has_selected_point(const shape& layer)
{
    return !(layer.flags & cruiser_flag::locked) &&
           any_point(layer, [](const ShapePoint& point) { return point.flags & point_flag::selected; });
}

bool shape_has_selection(const shape& layer)
{
    return any_point(layer, [](const ShapePoint& point) { return point.flags & point_flag::any_selection; });
}

bool shape_all_points_selected(const shape& layer)
{
    return !any_point(layer, [](const ShapePoint& point) { return !(point.flags & point_flag::selected); });
}

void layer_select_all_points(canvas& document, cruiser& object)
{
    set_selection(document, object, point_flag::selected);
}

void deselect_all_points(canvas& document)
{
    set_selection(document, document, 0);
}

namespace
{

void deselect_points_of_others_in(canvas& document, cruiser_group& holder, bool selected)
{
    for (cruiser& member : list_members<cruiser>(holder.members)) {
        const bool is_selected = selected || member.selected;
        if (is_container(member))
            deselect_points_of_others_in(document, static_cast<cruiser_group&>(member), is_selected);
        else if (member.type == CruiserType::Shape && !is_selected && shape_has_selection(static_cast<shape&>(member)))
            set_selection(document, member, 0);
    }
}

} // namespace

void deselect_points_of_others(canvas& document)
{
    deselect_points_of_others_in(document, document, false);
}

void select_points_with_layer(canvas& document, cruiser& chosen)
{
    if (!chosen.selected || !is_shape_tool(current_tool_kind()))
        return;
    const auto select = [&](cruiser& object) {
        set_selection(document, object, holds_only_shapes(object) ? point_flag::selected : 0);
    };
    select(chosen);
    for_each_selected_layer_in(
        document,
        [&](cruiser& object) {
            if (!has_selection_in(object)) // it was drawn just before
                select(object);
        },
        false);
}

void pick_point(shape& outline, int index, bool toggle)
{
    uint32_t& flags = outline.points[size_t(index)].flags;
    flags = toggle && flags & point_flag::selected ? flags & ~point_flag::selected : flags | point_flag::selected;
}

void shape_toggle_all_points(shape& layer, bool toggle)
{
    for_each_outline(layer, [&](shape& outline) {
        for (int i = 0; i < int(outline.points.size()); ++i)
            pick_point(outline, i, toggle);
    });
}

void select_layers_by_points(canvas& document)
{
    select_by_points(document, true);
    update_current_layer_from_selection(document);
}

void show_selected_points(canvas& document)
{
    bool any_opened = false;
    for_each_layer_and_group_in(document, [&](cruiser& object) {
        if (object.type != CruiserType::Group || object.open ||
            !is_selected_in_part(static_cast<cruiser_group&>(object)))
            return;
        open_group(document, object, true);
        record_layer_list_attributes(document, object);
        any_opened = true;
    });
    if (!any_opened)
        return;
    select_layers_by_points(document);
    record_point_selection(document);
}

void narrow_selection_to_points(cruiser_group& group)
{
    if (has_single_points(group))
        group.selected = !select_by_points(group, true);
}

void update_current_layer_from_selection(canvas& document)
{
    cruiser* topmost = nullptr;
    for_each_selected_layer_in(
        document, [&](cruiser& object) { topmost = &object; }, false);
    set_current_layer(&document, topmost);
    tell_document_changed(document);
}

void record_point_selection(canvas& document)
{
    record_script_opcode(scan_record.opcode);
    record_full_selection_path(document);
}

void follow_picked_points(canvas& document)
{
    const cruiser* const current = document.current_layer;
    if (current && !holds_only_shapes(*current) && !has_selection_in(document))
        return;
    select_layers_by_points(document);
    record_point_selection(document);
}

void leave_chosen_shapes(canvas& document)
{
    if (document.current_layer && holds_only_shapes(*document.current_layer))
        clear_current_layer(&document, true);
}

void note_selected_points()
{
    canvas* const document = current_document();
    if (document && !selected_points(*document).empty())
        record_with([](ScriptSession& session) { session.storage->carried_items[selected_before] = 1; });
}

void tell_selected_points(canvas& document)
{
    record_with([&](ScriptSession& session) {
        if (session.storage->carried_items.erase(selected_before) == 0)
            return;
        const RecordInto only(session);
        record_full_selection_path(document, true);
    });
}

void shape_move_selected_points(shape& layer, TNxPoint delta)
{
    for_each_outline(layer, [&](shape& outline) {
        for (int i = 0; i < int(outline.points.size()); ++i) {
            ShapePoint& point = outline.points[size_t(i)];
            if (point.flags & point_flag::selected) {
                point.anchor = moved_point(point.anchor, delta);
                point.c1 = moved_point(point.c1, delta);
            }
            const int next = following_point(outline, i);
            if (next >= 0 && outline.points[size_t(next)].flags & point_flag::selected)
                point.c2 = moved_point(point.c2, delta);
        }
        const auto is_selected = [](const ShapePoint& point) { return (point.flags & point_flag::selected) != 0; };
        if (!outline.points.empty() && is_selected(outline.points.back()) &&
            std::ranges::count_if(outline.points, is_selected) == 1)
            align_end(outline, int(outline.points.size()) - 1);
    });
}

void move_selected_points_by(canvas& document, TNxPoint delta)
{
    tell_selected_points(document);
    record_point_move(delta);
    ShapeEdit edit(document, move_record.opcode);
    for_each_shape_in(document, [&](shape& layer) {
        if (!shape_has_selected_point(layer))
            return;
        edit.Change(layer);
        shape_move_selected_points(layer, delta);
    });
}

void record_point_move(TNxPoint delta)
{
    record_script_numbers(move_record, {delta.x, delta.y});
}

void step_selected_point(canvas& document, PointStep step)
{
    const std::vector<SelectedPoint> selected = selected_points(document);
    if (selected.size() != 1)
        return;
    const SelectedPoint& only = selected.front();
    const int last = int(only.outline->points.size()) - 1;
    const int place = step == PointStep::First      ? 0
                      : step == PointStep::Previous ? std::max(only.index - 1, 0)
                      : step == PointStep::Next     ? std::min(only.index + 1, last)
                                                    : last;
    only.outline->points[size_t(only.index)].flags &= ~point_flag::selected;
    only.outline->points[size_t(place)].flags |= point_flag::selected;
    note_layer_changed(&document, only.layer);
    record_point_selection(document);
}

bool one_point_is_selected()
{
    canvas* const document = current_document();
    return document && selected_points(*document).size() == 1;
}

void step_point_of_tool(PointStep step)
{
    canvas* const document = current_document();
    if (document && is_shape_tool(current_tool_kind()))
        step_selected_point(*document, step);
}
