#include "tavolin/shapes/new_shape_script.h"

#include "bristlon/shared/fixed_math.h"
#include "tavolin/scripts/number_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/shapes/shape_attributes.h"
#include "tavolin/shapes/shape_preferences.h"

namespace
{

constexpr ScriptNumberField fields[] = {
    {"stroke", ScriptNumber::Short, 0, 1},
    {"stroke_color", ScriptNumber::Long, 0, 0xFFFFFF},
    {"stroke_width", ScriptNumber::Value, 0, 1000},
    {"stroke_opacity", ScriptNumber::Long, 0, 0xFFFF},
    {"cap", ScriptNumber::Short, 0, 2},
    {"join", ScriptNumber::Short, 0, 2},
    {"miter_limit", ScriptNumber::Value, 0, 1000},
    {"fill", ScriptNumber::Short, 0, 1},
    {"fill_color", ScriptNumber::Long, 0, 0xFFFFFF},
    {"fill_opacity", ScriptNumber::Long, 0, 0xFFFF},
    {"even_odd_fill", ScriptNumber::Short, 0, 1},
    {"flatness", ScriptNumber::Short, 0, 100},
    {"fill_open_paths", ScriptNumber::Short, 0, 1},
    {"stroke_open_paths", ScriptNumber::Short, 0, 1},
    {"fill_closed_paths", ScriptNumber::Short, 0, 1},
    {"stroke_closed_paths", ScriptNumber::Short, 0, 1},
};
constexpr NumberScriptCommand record = {"new_shapes", 349, ScriptNeeds::Quiet, fields};

struct NewShapes {
    ShapeLook look;
    ShapePreferences preferences;
};

NewShapes new_shapes()
{
    return {look_of_shape(default_shape()), shape_preferences()};
}

void set_new_shapes(const NewShapes& wanted)
{
    give_look(default_shape(), wanted.look, ~only(ShapeAttribute::Name));
    store_default_shape();
    set_shape_preferences(wanted.preferences);
    refresh_shape_attribute_controls();
}

const KeptWhilePlaying<new_shapes, set_new_shapes> painters;

void play(ScriptNumbers told)
{
    const auto number = [&told](size_t at) { return played_number(fields[at], told[at]); };
    NewShapes shapes = new_shapes();
    shapes.look = {.stroked = number(0) != 0,
                   .stroke_colour = uint32_t(number(1)),
                   .stroke_width = nearest_fixed(number(2)),
                   .stroke_opacity = uint16_t(number(3)),
                   .cap = int16_t(number(4)),
                   .join = int16_t(number(5)),
                   .miter_limit = nearest_fixed(number(6)),
                   .filled = number(7) != 0,
                   .fill_colour = uint32_t(number(8)),
                   .fill_opacity = uint16_t(number(9)),
                   .even_odd = number(10) != 0,
                   .flatness = int16_t(number(11)),
                   .name = {}};
    shapes.preferences.fill_open = number(12) != 0;
    shapes.preferences.stroke_open = number(13) != 0;
    shapes.preferences.fill_closed = number(14) != 0;
    shapes.preferences.stroke_closed = number(15) != 0;
    set_new_shapes(shapes); // the shape that follows records them again
}

bool new_shapes_command(const ScriptCall& call)
{
    return run_number_script_command(call, record, new_shapes_command, play);
}

const ScriptCommands commands = {new_shapes_command};

} // namespace

void record_new_shapes()
{
    const auto& [look, preferences] = new_shapes();
    record_script_numbers(record, {look.stroked, int32_t(look.stroke_colour), look.stroke_width, look.stroke_opacity,
                                   look.cap, look.join, look.miter_limit, look.filled, int32_t(look.fill_colour),
                                   look.fill_opacity, look.even_odd, look.flatness, preferences.fill_open,
                                   preferences.stroke_open, preferences.fill_closed, preferences.stroke_closed});
}
