#include "tavolin/shapes/shape_attributes.h"

#include "tavolin/colour/colour_return.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/shape_outline.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/interface/value_commands.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/shapes/attribute_scripts.h"
#include "tavolin/shapes/point_selection.h"
#include "tavolin/shapes/shape_edit.h"
#include "tavolin/shapes/shape_preferences.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_recorders.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/upcalls/current_tool.h"
#include "tavolin/upcalls/drawn_layers.h"
#include "tavolin/upcalls/interface_state.h"

#include <algorithm>

namespace
{

// Whatever shows how shapes look.
constexpr int16_t look_objects[] = {objects::shape_filled,
                                    objects::shape_stroke_width,
                                    objects::selected_shapes_stroke,
                                    objects::selected_shapes_fill,
                                    objects::selected_shapes_stroke_color,
                                    objects::selected_shapes_fill_color,
                                    objects::shape_stroke,
                                    objects::shape_fill,
                                    objects::default_stroke_color,
                                    objects::default_fill_color};
constexpr int16_t selection_objects[] = {objects::selected_shapes_stroke, objects::selected_shapes_fill,
                                         objects::selected_shapes_stroke_color,
                                         objects::selected_shapes_fill_color}; // of the selected shapes alone

void set_flag(uint32_t& flags, uint32_t flag, bool on)
{
    flags = on ? flags | flag : flags & ~flag;
}

bool agree(const ShapeLook& a, const ShapeLook& b, ShapeAttribute which)
{
    switch (which) {
    case ShapeAttribute::Stroked:
        return a.stroked == b.stroked;
    case ShapeAttribute::StrokeColour:
        return a.stroke_colour == b.stroke_colour;
    case ShapeAttribute::StrokeWidth:
        return a.stroke_width == b.stroke_width;
    case ShapeAttribute::StrokeOpacity:
        return a.stroke_opacity == b.stroke_opacity;
    case ShapeAttribute::Cap:
        return a.cap == b.cap;
    case ShapeAttribute::Join:
        return a.join == b.join;
    case ShapeAttribute::MiterLimit:
        return a.miter_limit == b.miter_limit;
    case ShapeAttribute::Filled:
        return a.filled == b.filled;
    case ShapeAttribute::FillColour:
        return a.fill_colour == b.fill_colour;
    case ShapeAttribute::FillOpacity:
        return a.fill_opacity == b.fill_opacity;
    case ShapeAttribute::EvenOdd:
        return a.even_odd == b.even_odd;
    case ShapeAttribute::Flatness:
        return a.flatness == b.flatness;
    case ShapeAttribute::Name:
        return a.name == b.name;
    }
    return false;
}

void give_attribute(shape& object, const ShapeLook& look, ShapeAttribute which)
{
    switch (which) {
    case ShapeAttribute::Stroked:
        set_flag(object.flags, shape_flag::stroked, look.stroked);
        break;
    case ShapeAttribute::StrokeColour:
        object.stroke_color = look.stroke_colour;
        break;
    case ShapeAttribute::StrokeWidth:
        object.stroke_width = look.stroke_width;
        break;
    case ShapeAttribute::StrokeOpacity:
        object.stroke_opacity = look.stroke_opacity;
        break;
    case ShapeAttribute::Cap:
        object.cap_and_join = uint8_t((object.cap_and_join & 0xF0) | (look.cap & 0xF));
        break;
    case ShapeAttribute::Join:
        object.cap_and_join = uint8_t((object.cap_and_join & 0xF) | (look.join & 0xF) << 4);
        break;
    case ShapeAttribute::MiterLimit:
        object.miter_limit = look.miter_limit;
        break;
    case ShapeAttribute::Filled:
        set_flag(object.flags, shape_flag::filled, look.filled);
        break;
    case ShapeAttribute::FillColour:
        object.fill_color = look.fill_colour;
        break;
    case ShapeAttribute::FillOpacity:
        object.fill_opacity = look.fill_opacity;
        break;
    case ShapeAttribute::EvenOdd:
        set_flag(object.flags, shape_flag::even_odd, look.even_odd);
        break;
    case ShapeAttribute::Flatness:
        object.flatness = look.flatness;
        break;
    case ShapeAttribute::Name:
        object.name = TNxStringUTF8(look.name);
        break;
    }
}

// The pens tell by preferences of their own what becomes of their paths.
bool tool_draws_paths()
{
    const ToolKind tool = current_tool_kind();
    return tool == ToolKind::ShapePen || tool == ToolKind::QuickCurve;
}

void set_path_preferences(bool filled, bool stroked)
{
    ShapePreferences preferences = shape_preferences();
    preferences.fill_open = preferences.fill_closed = filled;
    preferences.stroke_open = preferences.stroke_closed = stroked;
    set_shape_preferences(preferences);
}

ShapeLook default_look()
{
    ShapeLook look = look_of_shape(default_shape());
    if (tool_draws_paths()) {
        const ShapePreferences& preferences = shape_preferences();
        look.filled = preferences.fill_open || preferences.fill_closed;
        look.stroked = preferences.stroke_open || preferences.stroke_closed;
    }
    return look;
}

void take_default_look(const ShapeLook& look, ShapeAttributeSet which)
{
    which.reset(size_t(ShapeAttribute::Name));
    if (tool_draws_paths()) {
        if (which[size_t(ShapeAttribute::Filled)] || which[size_t(ShapeAttribute::Stroked)])
            set_path_preferences(look.filled, look.stroked);
        which.reset(size_t(ShapeAttribute::Filled)).reset(size_t(ShapeAttribute::Stroked));
    }
    give_look(default_shape(), look, which);
    store_default_shape();
    refresh_shape_attribute_controls();
}

constexpr BareScriptCommand fill_record = {"shape_fill_color", 207, ScriptNeeds::Picture};
constexpr BareScriptCommand stroke_record = {"shape_stroke_color", 208, ScriptNeeds::Picture};

void take_default_colour(canvas& document, const BareScriptCommand& record, ShapeAttribute which)
{
    const std::vector<shape*> shapes = unlocked_selected_shapes(document);
    if (shapes.empty())
        return;
    {
        ShapeEdit edit(document, record.opcode);
        for (shape* const object : shapes) {
            edit.ChangeAttributes(*object);
            give_look(*object, look_of_shape(default_shape()), only(which));
        }
    }
    refresh_shape_attribute_controls();
    record_script_opcode(record.opcode);
}

bool script_shape_fill_color(const ScriptCall& call)
{
    return run_bare_script_command(call, fill_record, script_shape_fill_color, take_default_fill_colour);
}

bool script_shape_stroke_color(const ScriptCall& call)
{
    return run_bare_script_command(call, stroke_record, script_shape_stroke_color, take_default_stroke_colour);
}

const ScriptCommands commands = {script_shape_fill_color, script_shape_stroke_color};

// A drag through many colours is one change of the selected shapes.
class ColourFollower
{
public:
    void Follow()
    {
        if (ColourLoan::IsOn())
            return;
        const CurrentColors& colours = current_colors();
        ShapeAttributeSet changed;
        changed[size_t(ShapeAttribute::StrokeColour)] = std::exchange(m_main, colours.main.rgb) != colours.main.rgb;
        changed[size_t(ShapeAttribute::FillColour)] =
            std::exchange(m_additional, colours.additional.rgb) != colours.additional.rgb;
        if (changed.any() && is_shape_tool(current_tool_kind()))
            Change(changed);
        if (!colours.tracking && m_changed.any())
            record_look_change(m_look, std::exchange(m_changed, {}));
    }

private:
    void Change(const ShapeAttributeSet& which)
    {
        m_look.stroke_colour = m_main;
        m_look.fill_colour = m_additional;
        canvas* const document = current_document();
        if (tool_changes_default_look()) {
            give_look(default_shape(), m_look, which);
            refresh_shape_attribute_controls();
        } else if (document && !ColourReturn::IsOn() && !menu_bar_is_modal() && // a dialog works on the document
                   !unlocked_selected_shapes(*document).empty()) {
            if (m_changed.none())
                begin_look_change(*document);
            m_changed |= which;
            change_look(*document, m_look, which);
        }
    }

    uint32_t m_main = current_colors().main.rgb, m_additional = current_colors().additional.rgb;
    ShapeLook m_look;
    ShapeAttributeSet m_changed; // of the selected shapes, since the drag began
};

} // namespace

ShapeLook look_of_shape(const shape& object)
{
    ShapeLook look;
    look.stroked = object.flags & shape_flag::stroked;
    look.stroke_colour = object.stroke_color;
    look.stroke_width = object.stroke_width;
    look.stroke_opacity = object.stroke_opacity;
    look.cap = object.cap_and_join & 0xF;
    look.join = object.cap_and_join >> 4;
    look.miter_limit = object.miter_limit;
    look.filled = object.flags & shape_flag::filled;
    look.fill_colour = object.fill_color;
    look.fill_opacity = object.fill_opacity;
    look.even_odd = object.flags & shape_flag::even_odd;
    look.flatness = object.flatness;
    look.name = std::string(object.name);
    return look;
}

void give_look(shape& object, const ShapeLook& look, const ShapeAttributeSet& which)
{
    for (size_t i = 0; i < which.size(); ++i)
        if (which[i])
            give_attribute(object, look, ShapeAttribute(i));
}

CommonLook common_look(canvas& document)
{
    CommonLook common;
    for (const shape* const object : unlocked_selected_shapes(document)) {
        const ShapeLook look = look_of_shape(*object);
        if (common.shapes++ == 0) {
            common.look = look;
            common.agreed.set();
        }
        for (size_t i = 0; i < shape_attribute_count; ++i)
            common.agreed[i] = common.agreed[i] && agree(common.look, look, ShapeAttribute(i));
    }
    return common;
}

void begin_look_change(canvas& document, int16_t undo_name)
{
    prepare_undo_kind(&document, UndoKind::ShapeAttributes, undo_name, false);
    for (shape* const object : unlocked_selected_shapes(document))
        undo_entry_save_shape_attributes(object);
}

void change_look(canvas& document, const ShapeLook& look, const ShapeAttributeSet& which)
{
    DocumentChange change(document);
    for (shape* const object : unlocked_selected_shapes(document)) {
        note_layer_changed(&document, object);
        give_look(*object, look, which);
        refresh_shape(*object);
        note_layer_changed(&document, object);
    }
    change.IsDrawn();
    change.Finish();
}

void record_look_change(const ShapeLook& look, const ShapeAttributeSet& which)
{
    record_shape_attr(look, which);
    update_last_effect_items();
}

void set_look(canvas& document, const ShapeLook& look, const ShapeAttributeSet& which)
{
    if (unlocked_selected_shapes(document).empty())
        return;
    begin_look_change(document);
    change_look(document, look, which);
    record_look_change(look, which);
}

void set_default_look(const ShapeLook& look)
{
    take_default_look(look, ShapeAttributeSet().set());
    record_def_shape_attr(look);
}

void refresh_shape_attribute_controls()
{
    canvas* const document = current_document();
    const bool any_shape = document && !unlocked_selected_shapes(*document).empty();
    for (const int16_t object : selection_objects)
        EnableObjects(any_shape, object, false);
    EnableObjects(any_shape || tool_changes_default_look(), objects::shape_stroke_width, false);
    for (const int16_t object : look_objects)
        RedrawObjects(object, false);
}

bool tool_changes_default_look()
{
    const ToolKind tool = current_tool_kind();
    return tool_draws_paths() || tool == ToolKind::ShapeRectangle || tool == ToolKind::ShapeOval;
}

ShapeLook shown_look()
{
    canvas* const document = current_document();
    if (tool_changes_default_look() || !document)
        return default_look();
    const CommonLook common = common_look(*document);
    return common.shapes ? common.look : default_look();
}

void change_shown_look(const ShapeLook& look, ShapeAttribute which)
{
    canvas* const document = current_document();
    if (tool_changes_default_look())
        take_default_look(look, only(which));
    else if (document)
        set_look(*document, look, only(which));
}

bool follow_painters_colours()
{
    static ColourFollower follower;
    listen_to_colors([] { follower.Follow(); });
    return true;
}

void reset_default_look()
{
    const bool draws_paths = tool_draws_paths();
    ShapeLook look = default_look();
    look.stroke_colour = current_colors().main.rgb;
    look.fill_colour = current_colors().additional.rgb;
    look.filled = !draws_paths;
    look.stroked = draws_paths;
    take_default_look(look, only(ShapeAttribute::StrokeColour) | only(ShapeAttribute::FillColour) |
                                only(ShapeAttribute::Filled) | only(ShapeAttribute::Stroked));
}

void take_default_fill_colour(canvas& document)
{
    take_default_colour(document, fill_record, ShapeAttribute::FillColour);
}

void take_default_stroke_colour(canvas& document)
{
    take_default_colour(document, stroke_record, ShapeAttribute::StrokeColour);
}

namespace
{

const ValueCommands value_commands = {
    {468, nullptr, set_in_palette<objects::shape_stroke_width>},
    {583, nullptr, set_in_palette<objects::shape_fill>},
    {585, nullptr, set_in_palette<objects::shape_stroke>},
};

} // namespace
