#include "tavolin/shapes/shape_creation.h"

#include "tavolin/base/texts/string_lists.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/layers.h"
#include "tavolin/document/selection.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/scripts/number_commands.h"
#include "tavolin/shapes/new_shape_script.h"
#include "tavolin/shapes/shape_preferences.h"
#include "tavolin/undo/chosen_layers.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/drawn_layers.h"

#include <string>

namespace
{

constexpr ScriptNumberField make_shape_fields[] = {
    {"type", ScriptNumber::Short, 101, 102}, {"top"}, {"left"}, {"bottom"}, {"right"}, {"flags"},
};
constexpr NumberScriptCommand make_shape_record = {"make_shape", 176, ScriptNeeds::Picture, make_shape_fields};

TNxStringUTF8 numbered_name(canvas& document, ShapeKind kind)
{
    constexpr int16_t name_texts = 25;
    std::wstring name;
    get_ind_string_w(name, name_texts, int16_t(int(kind) - int(ShapeKind::General) + 1));
    const size_t place = name.find(L"%d");
    ++document.shape_counter;
    if (place != std::wstring::npos)
        name.replace(place, 2, std::to_wstring(document.shape_counter));
    return TNxStringUTF8(name);
}

bool make_shape_command(const ScriptCall& call)
{
    return run_number_script_command(call, make_shape_record, make_shape_command, [](ScriptNumbers values) {
        const Rect area = {int16_t(values[1]), int16_t(values[2]), int16_t(values[3]), int16_t(values[4])};
        const bool oval = values[0] == int(ShapeKind::Oval);
        new_shape_from_rect(*current_document(), area, oval ? ShapeKind::Oval : ShapeKind::Rectangle);
    });
}

const ScriptCommands commands = {make_shape_command};

} // namespace

shape* new_shape_layer(canvas& document, ShapeKind kind)
{
    shape* const made = shape_clone(default_shape());
    made->name = numbered_name(document, kind);
    made->render_mode = uint16_t(kind);
    return made;
}

void make_rectangle_outline(shape& object, const Rect& area)
{
    const Fixed left = area.left * 65536, top = area.top * 65536, right = area.right * 65536,
                bottom = area.bottom * 65536;
    const TNxPoint corners[] = {{left, top}, {left, bottom}, {right, bottom}, {right, top}};
    object.points.clear();
    for (size_t i = 0; i < 4; ++i)
        object.points.push_back({point_flag::corner, corners[i], corners[i], corners[(i + 1) % 4]});
    object.flags &= ~shape_flag::open_path;
    shape_set_winding(object, true);
    refresh_shape(object);
}

void make_oval_outline(shape& object, const Rect& area)
{
    // How far the control points reach towards the corners, for four curves that look like arcs.
    constexpr int64_t far_end = 36162, near_end = 0x10000 - far_end;
    const Fixed left = area.left * 65536, top = area.top * 65536, right = area.right * 65536,
                bottom = area.bottom * 65536;
    const Fixed h = (area.left + area.right) * 0x8000, v = (area.top + area.bottom) * 0x8000;
    const auto towards = [](Fixed from, Fixed to) { return Fixed((from * near_end + to * far_end + 0x8000) >> 16); };
    object.points = {
        {0, {h, bottom}, {towards(h, right), bottom}, {right, towards(v, bottom)}},
        {0, {right, v}, {right, towards(v, top)}, {towards(h, right), top}},
        {0, {h, top}, {towards(h, left), top}, {left, towards(v, top)}},
        {0, {left, v}, {left, towards(v, bottom)}, {towards(h, left), bottom}},
    };
    object.flags &= ~shape_flag::open_path;
    shape_set_winding(object, true);
    refresh_shape(object);
}

void add_shape_layer(canvas& document, shape& made, uint16_t undo_name)
{
    DocumentChange change(document);
    prepare_undo_layers(int16_t(undo_name), &document);
    put_layer(made, top_of(document));
    undo_entry_add_object(&made);
    end_selection(document);
    select_layer(&document, &made);
    note_layer_changed(&document, &made);
    change.IsDrawn();
    change.Finish();
}

shape& new_shape_from_rect(canvas& document, const Rect& area, ShapeKind kind)
{
    record_new_shapes();
    shape* const made = new_shape_layer(document, kind);
    if (kind == ShapeKind::Oval)
        make_oval_outline(*made, area);
    else
        make_rectangle_outline(*made, area);
    const ChosenLayers left = leave_current_layer(document);
    record_script_numbers(make_shape_record, {int(kind), area.top, area.left, area.bottom, area.right, 0});
    add_shape_layer(document, *made, make_shape_record.opcode);
    let_undo_return_to(document, left);
    return *made;
}
