#include "tavolin/shapes/point_commands.h"

#include "platform/toolbox/events.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/layers/layer_rows.h"
#include "tavolin/scripts/number_commands.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/shapes/click_reach.h"
#include "tavolin/shapes/new_shape_script.h"
#include "tavolin/shapes/point_deletion.h"
#include "tavolin/shapes/point_selection.h"
#include "tavolin/shapes/shape_edit.h"
#include "tavolin/shapes/shape_hits.h"
#include "tavolin/shapes/shape_preferences.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr Fixed whole = 0x10000;

constexpr ScriptNumberField place_fields[] = {{"x", ScriptNumber::Fixed}, {"y", ScriptNumber::Fixed}};
constexpr ScriptNumberField axis_fields[] = {{"x", ScriptNumber::Short, 0, 1}, {"y", ScriptNumber::Short, 0, 1}};
constexpr NumberScriptCommand add_record = {"control_point_add", 198, ScriptNeeds::Picture, place_fields};
constexpr NumberScriptCommand remove_record = {"control_point_sub", 199, ScriptNeeds::Picture, place_fields};
constexpr NumberScriptCommand cut_record = {"scissors_click", 200, ScriptNeeds::Picture, place_fields};
constexpr NumberScriptCommand average_record = {"average_points", 206, ScriptNeeds::Picture, axis_fields};
constexpr BareScriptCommand join_record = {"join", 201, ScriptNeeds::Picture};
constexpr BareScriptCommand close_record = {"quick_curve_close", 188, ScriptNeeds::Picture};
constexpr BareScriptCommand compound_record = {"make_compound_path", 173, ScriptNeeds::Picture};
constexpr BareScriptCommand release_record = {"release_compound_paths", 174, ScriptNeeds::Picture};

bool is_end(const shape& outline, int index)
{
    return outline.IsOpen() && (index == 0 || index + 1 == int(outline.points.size()));
}

// On the outline itself: where it is played, the view may be nearer, and what lies beside it too far away.
void record_place(const canvas& document, const NumberScriptCommand& record, TNxPoint place)
{
    tell_click_reach(document);
    record_script_numbers(record, {place.x, place.y});
}

// Next to an anchor, which would be taken instead, the click itself is told: it was out of the anchor's reach.
TNxPoint place_to_record(canvas& document, const SegmentHit& hit, TNxPoint clicked)
{
    return picture_find_anchor_at(document, hit.place) ? clicked : hit.place;
}

std::vector<shape*> open_selected_shapes(canvas& document)
{
    std::vector<shape*> open = unlocked_selected_shapes(document);
    std::erase_if(open, [](const shape* object) { return !object->IsOpen() || object->points.size() < 2; });
    return open;
}

// --- Cutting

void cut_open_path(ShapeEdit& edit, shape& layer, int place)
{
    shape* const rest = shape_clone(layer);
    rest->points.erase(rest->points.begin(), rest->points.begin() + place);
    layer.points.resize(size_t(place) + 1);
    edit.Add(*rest, right_above(layer));
}

// Both ends lie where it was cut. What was inside, or the hole that was cut, becomes a shape of its own.
void cut_closed_path(ShapeEdit& edit, shape& layer, shape& outline, int place)
{
    if (&outline != &layer) {
        edit.Move(outline, right_above(layer));
    } else {
        while (!list_is_empty(&layer.children)) {
            auto& hole = static_cast<shape&>(*layer.children.next);
            edit.Move(hole, right_above(layer));
            hole.flags &= ~shape_flag::filled;
        }
    }
    std::ranges::rotate(outline.points, outline.points.begin() + place);
    outline.points.push_back(outline.points.front());
    outline.flags &= ~shape_flag::filled;
    open_path(outline);
}

// --- Joining

void merge_ends(shape& object)
{
    if (object.points.front().anchor == object.points.back().anchor) {
        object.points.pop_back();
        object.flags &= ~shape_flag::open_path;
    } else {
        close_path(object);
    }
}

// Appends a path that begins where the other ends, or near it.
void append_path(shape& object, const shape& other)
{
    if (object.points.back().anchor == other.points.front().anchor) {
        object.points.pop_back();
    } else {
        ShapePoint& last = object.points.back();
        last.c1 = last.anchor;
        last.c2 = other.points.front().anchor;
    }
    object.points.insert(object.points.end(), other.points.begin(), other.points.end());
}

// --- Compound paths

bool is_unlocked_shape(const cruiser& object)
{
    return object.type == CruiserType::Shape && !(object.flags & cruiser_flag::locked);
}

bool is_closed_shape(const cruiser& object)
{
    return is_unlocked_shape(object) && !static_cast<const shape&>(object).IsOpen();
}

bool fits_inside(const shape& inner, const shape& outer)
{
    return inner.extent.GetWidth() < outer.extent.GetWidth() && inner.extent.GetHeight() < outer.extent.GetHeight();
}

// The menu asks for the right shapes alone.
void tell_of_locked_shapes(canvas& document)
{
    std::ranges::any_of(selected_layer_rows(document), refuse_locked_layer);
}

// --- Scripts

template <const NumberScriptCommand& record, void (*change)(canvas&, TNxPoint)>
bool click_command(const ScriptCall& call)
{
    return run_number_script_command(call, record, click_command<record, change>, [](ScriptNumbers values) {
        change(*current_document(), {values[0], values[1]});
    });
}

template <const BareScriptCommand& record, void (*change)(canvas&)>
bool plain_command(const ScriptCall& call)
{
    return run_bare_script_command(call, record, plain_command<record, change>, change);
}

bool script_average_points(const ScriptCall& call)
{
    return run_number_script_command(call, average_record, script_average_points, [](ScriptNumbers values) {
        average_points(*current_document(), values[0] != 0, values[1] != 0);
    });
}

const ScriptCommands commands = {
    click_command<add_record, add_point_click>,         click_command<remove_record, remove_point_click>,
    click_command<cut_record, scissors_click>,          script_average_points,
    plain_command<join_record, join_selected_points>,   plain_command<close_record, close_selected_shapes>,
    plain_command<compound_record, make_compound_path>, plain_command<release_record, release_compound_path>,
};

} // namespace

void add_point_click(canvas& document, TNxPoint point)
{
    const std::optional<SegmentHit> hit =
        picture_find_anchor_at(document, point) ? std::optional<SegmentHit>() : find_segment_hit(document, point);
    if (!hit || hit->t <= 0 || hit->t >= whole || hit->outline->points.size() >= shape::most_points) {
        SysBeep(1);
        return;
    }
    const TNxPoint told = place_to_record(document, *hit, point);
    {
        ShapeEdit edit(document, add_record.opcode);
        edit.Change(*hit->layer);
        deselect_all_points(document);
        split_segment(*hit->outline, hit->index, hit->t);
        hit->outline->points[size_t(hit->index)].flags |= point_flag::segment_selected;
        hit->outline->points[size_t(hit->index) + 1].flags |= point_flag::any_selection;
    }
    select_layers_by_points(document);
    record_place(document, add_record, told);
}

void remove_point_click(canvas& document, TNxPoint point)
{
    const std::optional<PointHit> hit = picture_find_anchor_at(document, point);
    if (!hit) {
        SysBeep(1);
        return;
    }
    deselect_all_points(document);
    ShapePoint& removed = hit->outline->points[size_t(hit->index)];
    removed.flags |= point_flag::selected;
    const TNxPoint place = removed.anchor;
    remove_selected_points(document, remove_record.opcode);
    select_layers_by_points(document);
    record_place(document, remove_record, place);
}

void scissors_click(canvas& document, TNxPoint point)
{
    SegmentHit place;
    TNxPoint told;
    if (const std::optional<PointHit> anchor = picture_find_anchor_at(document, point)) {
        told = anchor->outline->points[size_t(anchor->index)].anchor;
        place = {anchor->layer, anchor->outline, anchor->index, 0, told};
    } else if (const std::optional<SegmentHit> segment = find_segment_hit(document, point)) {
        place = *segment;
        told = place_to_record(document, place, point);
    } else {
        return;
    }
    shape& outline = *place.outline;
    const bool splits = place.t > 0 && place.t < whole;
    const int anchor = place.t == 0 ? place.index : (place.index + 1) % int(outline.points.size() + splits);
    if (!splits && is_end(outline, anchor))
        return;
    {
        ShapeEdit edit(document, cut_record.opcode);
        edit.Change(*place.layer);
        deselect_all_points(document);
        if (splits && !split_segment(outline, place.index, place.t))
            return;
        if (outline.IsOpen())
            cut_open_path(edit, outline, anchor);
        else
            cut_closed_path(edit, *place.layer, outline, anchor);
    }
    record_place(document, cut_record, told);
}

bool can_join_points(canvas& document)
{
    const std::vector<SelectedPoint> selected = selected_points(document);
    return selected.size() == 2 && std::ranges::all_of(selected, [](const SelectedPoint& point) {
               return point.outline == point.layer && is_end(*point.layer, point.index);
           });
}

void join_selected_points(canvas& document)
{
    if (!can_join_points(document))
        return;
    const std::vector<SelectedPoint> ends = selected_points(document);
    shape &first = *ends[0].layer, &second = *ends[1].layer;
    if (&first != &second && first.points.size() + second.points.size() > shape::most_points)
        return;
    tell_selected_points(document);
    {
        ShapeEdit edit(document, join_record.opcode);
        edit.Change(first);
        if (&first == &second) {
            merge_ends(first);
            record_new_shapes();
            take_path_attributes(first);
        } else {
            if (ends[0].index == 0)
                reverse_shape(first);
            edit.Change(second);
            if (ends[1].index != 0)
                reverse_shape(second);
            append_path(first, second);
            edit.RemoveWithEmptyGroups(second);
        }
    }
    select_layers_by_points(document);
    record_script_opcode(join_record.opcode);
}

bool can_close_shapes(canvas& document)
{
    return !open_selected_shapes(document).empty();
}

void close_selected_shapes(canvas& document)
{
    const std::vector<shape*> open = open_selected_shapes(document);
    if (open.empty())
        return;
    record_new_shapes();
    {
        ShapeEdit edit(document, close_record.opcode);
        for (shape* const object : open) {
            edit.Change(*object);
            close_path(*object);
            take_path_attributes(*object);
        }
    }
    record_script_opcode(close_record.opcode);
}

bool can_average_points(canvas& document)
{
    return selected_points(document).size() > 1;
}

void average_points(canvas& document, bool x, bool y)
{
    const std::vector<SelectedPoint> selected = selected_points(document);
    if (selected.size() < 2)
        return;
    tell_selected_points(document);
    double sum_x = 0, sum_y = 0;
    for (const SelectedPoint& one : selected) {
        const TNxPoint anchor = one.outline->points[size_t(one.index)].anchor;
        sum_x += anchor.x;
        sum_y += anchor.y;
    }
    const TNxPoint middle = {Fixed(std::lround(sum_x / double(selected.size()))),
                             Fixed(std::lround(sum_y / double(selected.size())))};
    {
        ShapeEdit edit(document, average_record.opcode);
        const shape* saved = nullptr;
        for (const SelectedPoint& one : selected) {
            if (one.layer != saved)
                edit.Change(*one.layer);
            saved = one.layer;
            ShapePoint& point = one.outline->points[size_t(one.index)];
            const TNxPoint way = {x ? middle.x - point.anchor.x : 0, y ? middle.y - point.anchor.y : 0};
            point.anchor = moved_point(point.anchor, way);
            for_each_control_point_at(*one.outline, one.index, [way](TNxPoint& control, const ShapePoint&) {
                control = moved_point(control, way);
            });
        }
    }
    record_script_numbers(average_record, {x, y});
}

bool can_make_compound_path(canvas& document)
{
    const std::vector<cruiser*> rows = selected_layer_rows(document);
    return rows.size() == 2 && is_closed_shape(*rows[0]) && is_closed_shape(*rows[1]);
}

void make_compound_path(canvas& document)
{
    if (!can_make_compound_path(document)) {
        tell_of_locked_shapes(document);
        return;
    }
    const std::vector<cruiser*> rows = selected_layer_rows(document);
    auto *hole = static_cast<shape*>(rows[0]), *outer = static_cast<shape*>(rows[1]);
    if (!fits_inside(*hole, *outer))
        std::swap(outer, hole);
    {
        ShapeEdit edit(document, compound_record.opcode);
        edit.Change(*outer);
        edit.Change(*hole);
        hole->selected = false;
        edit.Move(*hole, {nullptr, outer->children.prev});
        shape_set_winding(*outer, true);
    }
    select_layer(&document, outer);
    record_script_opcode(compound_record.opcode);
}

bool can_release_compound_path(canvas& document)
{
    const std::vector<cruiser*> rows = selected_layer_rows(document);
    return rows.size() == 1 && is_unlocked_shape(*rows[0]) && !list_is_empty(&static_cast<shape*>(rows[0])->children);
}

void release_compound_path(canvas& document)
{
    if (!can_release_compound_path(document)) {
        tell_of_locked_shapes(document);
        return;
    }
    auto& outer = static_cast<shape&>(*selected_layer_rows(document)[0]);
    {
        ShapeEdit edit(document, release_record.opcode);
        edit.Change(outer);
        while (!list_is_empty(&outer.children))
            edit.Move(static_cast<shape&>(*outer.children.next), right_above(outer));
    }
    record_script_opcode(release_record.opcode);
}
