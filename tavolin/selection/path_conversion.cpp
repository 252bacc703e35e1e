#include "tavolin/selection/path_conversion.h"

#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/toolbox/cursors.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/frisket.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/selection.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/selection/path_records.h"
#include "tavolin/shapes/frisket_curves.h"
#include "tavolin/shapes/frisket_picking.h"
#include "tavolin/shapes/mask_tracing.h"
#include "tavolin/shapes/new_shape_script.h"
#include "tavolin/shapes/shape_creation.h"
#include "tavolin/shapes/shape_preferences.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/drawn_layers.h"
#include "tavolin/upcalls/selections.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

namespace
{

constexpr BareScriptCommand convert_record = {"convert_to_shape", 229, ScriptNeeds::Picture};

// Where the direction jumps, so that moving one control point leaves the other one.
bool is_corner(TNxPoint before, TNxPoint anchor, TNxPoint after)
{
    constexpr double cosine_of_10 = 0.98481;
    const double ax = double(anchor.x) - before.x, ay = double(anchor.y) - before.y;
    const double bx = double(after.x) - anchor.x, by = double(after.y) - anchor.y;
    const double lengths = std::hypot(ax, ay) * std::hypot(bx, by);
    return lengths == 0 || (ax * bx + ay * by) / lengths < cosine_of_10;
}

std::vector<ShapePoint> outline_along(const frisket& path)
{
    const auto& curves = path.control_points;
    std::vector<ShapePoint> points;
    for (size_t i = 0; i < curves.size(); ++i) {
        const FrisketControlPoint& curve = curves[i];
        const TNxPoint before = curves[(i + curves.size() - 1) % curves.size()].c2;
        const uint32_t flags = is_corner(before, curve.anchor, curve.c1) ? point_flag::corner : 0;
        points.push_back({flags, curve.anchor, curve.c1, curve.c2});
    }
    return points;
}

bool has_outline(const frisket& path)
{
    return path.control_points.size() > 1 && path.control_points.size() <= shape::most_points;
}

// Its holes become shapes inside it, and so do the islands in them.
void take_outline(const frisket& path, shape& made)
{
    made.points = outline_along(path);
    made.flags &= ~shape_flag::open_path;
    for (const frisket& hole : list_members<frisket>(path.children)) {
        if (!has_outline(hole))
            continue;
        shape* const inner = shape_clone(default_shape());
        take_outline(hole, *inner);
        list_append(&made.children, inner);
    }
}

// The members of closed groups, each by itself.
void collect_paths(ListLink& paths, std::vector<frisket*>& found)
{
    for (frisket& path : list_members<frisket>(paths))
        if (!path.group)
            found.push_back(&path);
        else if (!path.open)
            collect_paths(path.children, found);
}

bool is_open_path(const frisket& path) // outlines of points alone are closed
{
    return !path.control_points.empty() && !(path.flags & frisket_flag::bezier_closed);
}

// Files hold the outlines of one path side by side.
bool begins_in(const frisket& inner, const frisket& outer)
{
    return &outer != &inner && !is_open_path(outer) && outer.name == inner.name &&
           outer.control_points.empty() == inner.control_points.empty() && frisket_begins_in(inner, outer);
}

// What lies in a hole is filled again, and so on inwards. An outline that crosses others is cut out of them.
bool is_hole(const frisket& path, const std::vector<frisket*>& paths)
{
    if (!(path.flags & frisket_flag::inverted) || path.points.empty() || is_open_path(path))
        return false;
    const auto around = std::ranges::count_if(
        paths, [&](const frisket* outer) { return outer->bounds.RectInside(path.bounds) && begins_in(path, *outer); });
    return around == 0 || around % 2 == 1;
}

frisket* innermost_around(const frisket& hole, const std::vector<frisket*>& paths)
{
    frisket* found = nullptr;
    for (frisket* const path : paths)
        if ((!found || found->bounds.RectInside(path->bounds)) && begins_in(hole, *path) && !is_hole(*path, paths))
            found = path;
    return found;
}

void put_holes_into_paths(std::vector<frisket*>& paths)
{
    std::vector<std::pair<frisket*, frisket*>> holes; // moved at the end: a path holds nothing that lies in its holes
    for (frisket* const path : paths)
        if (frisket* const outer = is_hole(*path, paths) ? innermost_around(*path, paths) : nullptr)
            holes.emplace_back(path, outer);
    for (const auto& [hole, outer] : holes) {
        std::erase(paths, hole);
        list_remove(hole);
        list_append(&outer->children, hole);
    }
}

bool any_is_cut_out(const canvas& document)
{
    bool found = false;
    for_each_picked_frisket(document.friskets,
                            [&](const frisket& path) { found = found || path.flags & frisket_flag::inverted; });
    return found;
}

std::vector<shape*> shapes_of_selection(canvas& document)
{
    std::vector<shape*> made;
    const auto add = [&](const frisket& path) {
        const OwnedFrisket copy(frisket_clone(path)); // which takes the curves
        if (shape* const one = frisket_to_shape_layer(*copy, document))
            made.push_back(one);
    };
    if (any_selection_path_on(&document) && !any_is_cut_out(document)) {
        for_each_picked_frisket(document.friskets, add);
    } else if (const OwnedFrisket traced{trace_mask_to_friskets(document, document.mask_bounds)}) {
        for (const frisket& path : list_members<frisket>(traced->children))
            add(path);
    }
    return made;
}

bool convert_command(const ScriptCall& call)
{
    return run_bare_script_command(call, convert_record, convert_command, convert_paths_to_shapes);
}

const ScriptCommands commands = {convert_command};

} // namespace

shape* frisket_to_shape_layer(frisket& path, canvas& document)
{
    if (path.control_points.empty())
        fit_frisket_curves(path, false);
    if (!has_outline(path))
        return nullptr;
    shape* const made = new_shape_layer(document);
    take_outline(path, *made);
    shape_set_winding(*made, true);
    refresh_shape(*made);
    return made;
}

void convert_paths_to_shapes()
{
    canvas* const document = current_document();
    if (!picture_has_selection(document))
        return;
    const BusyCursor busy;
    record_new_shapes();
    record_picked_paths(*document);
    const std::vector<shape*> made = shapes_of_selection(*document);
    if (made.empty())
        return;
    {
        const ScriptRecordingPause one_record;
        DocumentChange change(*document);
        prepare_undo_layers(int16_t(convert_record.opcode), document);
        undo_entry_save_selection(document); // choosing a layer may end it
        for (shape* const one : made) {
            put_layer(*one, top_of(*document));
            undo_entry_add_object(one);
        }
        select_layer(document, made.back());
        for (shape* const one : made) // there may be thousands
            one->selected = true;
        note_layer_changed(document, document);
        change.IsDrawn();
        change.Finish();
        new_tool(ToolKind::LayerAdjuster);
    }
    record_script_opcode(convert_record.opcode);
}

void convert_friskets_for_saving(ListLink& paths, canvas& document)
{
    std::vector<frisket*> found;
    collect_paths(paths, found);
    put_holes_into_paths(found);
    for (size_t i = found.size(); i-- > 0;) {
        const bool is_open = is_open_path(*found[i]); // before curves are fitted to it
        shape* const made = frisket_to_shape_layer(*found[i], document);
        if (!made)
            continue;
        if (is_open) {
            open_path(*made);
            refresh_shape(*made);
        }
        made->flags &= ~(shape_flag::filled | shape_flag::stroked);
        if (found[i]->name.Length() > 0)
            made->name = found[i]->name;
        put_layer(*made, top_of(document));
        list_remove(found[i]);
        frisket_dispose(found[i]);
    }
}

PathsAnswer ask_convert_paths_to_shapes()
{
    switch (message_box_by_key("Convert Paths To Shapes", MessageBoxType::YesNoCancel)) {
    case 1:
        return PathsAnswer::Convert;
    case 2:
        return PathsAnswer::Drop;
    default:
        return PathsAnswer::Cancel;
    }
}

PathsAnswer& stored_paths_answer()
{
    static PathsAnswer answer = PathsAnswer::Drop;
    return answer;
}
