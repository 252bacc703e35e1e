#include "tavolin/shapes/shape_conversion.h"

#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layer.h"
#include "tavolin/document/layer_locks.h"
#include "tavolin/document/layer_walk.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/picture_queries.h"
#include "tavolin/document/selection.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/shapes/frisket_curves.h"
#include "tavolin/shapes/point_selection.h"
#include "tavolin/shapes/shape_drawing.h"
#include "tavolin/shapes/shape_edit.h"
#include "tavolin/shapes/shape_stroke.h"
#include "tavolin/undo/undo_stack_entry.h"
#include "tavolin/upcalls/scripted_work.h"
#include "tavolin/upcalls/selections.h"

#include <algorithm>
#include <optional>

namespace
{

constexpr int16_t message_open_shapes = 541;
constexpr BareScriptCommand selection_record = {"convert_to_selection", 175, ScriptNeeds::Picture};

// The layer keeps the outline that it was made of.
void add_path(layer& made, OwnedFrisket path)
{
    if (!path)
        return;
    frisket_apply_points(*path, [&](TNxPoint& point) {
        point = moved_point(point, {-made.origin_h * 65536, -made.origin_v * 65536});
    });
    frisket_compute_bounds(*path);
    list_append(&made.friskets, path.release());
}

layer* new_layer_of_part(const shape& object, ShapePart part)
{
    layer* const made = render_shape_part(object, part);
    if (made)
        add_path(*made, shape_to_frisket(object, part == ShapePart::Stroke));
    return made;
}

OwnedFrisket path_of_outline(const shape& outline)
{
    OwnedFrisket path(new frisket);
    path->flags = frisket_flag::picked | frisket_flag::control_points | frisket_flag::active |
                  frisket_flag::bezier_closed | (outline.flags & shape_flag::even_odd ? 0 : frisket_flag::winding);
    path->name = outline.name;
    path->render_mode = outline.render_mode;
    path->opacity = 0xFFFF;
    constexpr uint32_t cubic = 0x10000;
    for (const ShapePoint& point : outline.points)
        path->control_points.push_back({point.flags | cubic, point.anchor, point.c1, point.c2});
    for (const shape& hole : list_members<const shape>(outline.children))
        list_append(&path->children, path_of_outline(hole).release());
    return path;
}

// What the painter had in hand during a step, or before it.
std::optional<ChosenLayers> layers_around_step(const undo_stack_entry& step)
{
    if (step.other_layers || !step.pixels)
        return step.other_layers;
    ChosenLayers painted;
    if (step.target != step.document) {
        painted.current = step.target;
        painted.selected = {step.target};
        painted.on_mask = step.pixels->IsMask();
    } else if (step.pixels->IsMask()) {
        return std::nullopt; // a channel of the document, or the mask of a text, say
    }
    return painted;
}

// Shapes that are gone were drawn to select something: the painter had something else in hand, and goes on with it.
void return_to_what_shapes_left(canvas& document)
{
    for (const auto& step : document.history.undo) { // the newest one first
        const auto* const change = dynamic_cast<const undo_stack_entry*>(step.get());
        const std::optional<ChosenLayers> left = change ? layers_around_step(*change) : std::nullopt;
        if (!left)
            continue;
        bool is_there = !left->current; // the canvas; a layer may be gone
        for_each_layer_and_group_in(
            document, [&](cruiser& item) { is_there |= &item == left->current && !holds_only_shapes(item); });
        if (is_there) {
            return_to_layers(document, *left);
            return;
        }
    }
}

bool script_convert_to_selection(const ScriptCall& call)
{
    return run_bare_script_command(call, selection_record, script_convert_to_selection, convert_shapes_to_selection);
}

const ScriptCommands commands = {script_convert_to_selection};

} // namespace

cruiser* shape_to_layers(shape& object)
{
    shape_compute_bounds(object);
    shape_set_winding(object, true);
    layer* const fill = object.IsFilled() ? new_layer_of_part(object, ShapePart::Fill) : nullptr;
    layer* const stroke = object.IsStroked() ? new_layer_of_part(object, ShapePart::Stroke) : nullptr;
    const bool complete = (fill || !object.IsFilled()) && (stroke || !object.IsStroked());
    cruiser_group* const both = fill && stroke ? new_cruiser_group() : nullptr;
    if (!complete || (fill && stroke && !both)) {
        release_cruiser(fill);
        release_cruiser(stroke);
        return nullptr;
    }
    if (!both)
        return fill ? fill : stroke;
    both->name = object.name;
    put_layer(*fill, top_of(*both));
    put_layer(*stroke, top_of(*both));
    update_group_bounds(*both);
    return both;
}

OwnedFrisket shape_to_frisket(const shape& object, bool stroke)
{
    if (object.points.empty())
        return nullptr;
    if (stroke)
        return OwnedFrisket(
            stroke_outline_frisket(outline_polyline(object, 0x4000), !object.IsOpen(), stroke_style(object)));
    OwnedFrisket path = path_of_outline(object);
    points_from_control_points(*path);
    if (!list_is_empty(&path->children))
        frisket_set_winding(*path, false);
    frisket_compute_bounds(*path);
    return path;
}

void convert_shapes_to_selection()
{
    canvas* const document = current_document();
    if (!document || !document->view)
        return;
    std::vector<shape*> closed = unlocked_selected_shapes(*document);
    if (closed.empty() && refuse_locked_layer(document->current_layer))
        return;
    const size_t selected = closed.size();
    std::erase_if(closed, [](const shape* object) { return object->IsOpen() || object->points.size() < 2; });
    if (!closed.empty()) {
        const ScriptRecordingPause pause;
        ShapeEdit edit(*document, selection_record.opcode, ShapeEdit::Keeps::SelectionToo);
        Rect whole = document->Whole();
        clear_selection_mask_rect(document, whole, false);
        clear_document_selection(document);
        for (shape* const object : closed) {
            list_append(&document->friskets, shape_to_frisket(*object).release());
            edit.RemoveWithEmptyGroups(*object);
        }
        show_path_selection(document);
    }
    if (!closed.empty()) {
        record_script_opcode(selection_record.opcode);
        if (!document->current_layer)
            return_to_what_shapes_left(*document);
    }
    if (closed.size() != selected)
        show_alert_message(message_open_shapes);
}
