#include "tavolin/document/canvas.h"
#include "tavolin/scripts/number_commands.h"
#include "tavolin/shapes/point_selection.h"
#include "tavolin/shapes/shape_attributes.h"

// Commands of older scripts, which set one attribute of the selected shapes.

namespace
{

constexpr ScriptNumberField fill_fields[] = {{"is_on", ScriptNumber::Short, 0, 1}};
constexpr NumberScriptCommand fill = {"shape_fill", 210, ScriptNeeds::Picture, fill_fields};

constexpr ScriptNumberField width_fields[] = {{"", ScriptNumber::Value, 0, 100}};
constexpr NumberScriptCommand line_width = {"shape_linewidth", 213, ScriptNeeds::Picture | ScriptNeeds::CurrentLayer,
                                            width_fields};

void change(const NumberScriptCommand& command, const ShapeLook& look, const ShapeAttributeSet& which)
{
    canvas& document = *current_document();
    if (unlocked_selected_shapes(document).empty())
        return;
    begin_look_change(document, int16_t(command.opcode));
    change_look(document, look, which);
}

bool fill_command(const ScriptCall& call)
{
    return run_number_script_command(call, fill, fill_command, [](ScriptNumbers values) {
        ShapeLook look;
        look.filled = values[0] != 0;
        change(fill, look, only(ShapeAttribute::Filled));
        record_script_numbers(fill, {look.filled});
    });
}

bool width_command(const ScriptCall& call)
{
    return run_number_script_command(call, line_width, width_command, [](ScriptNumbers values) {
        ShapeLook look;
        look.stroke_width = values[0];
        look.stroked = values[0] > 0;
        change(line_width, look, only(ShapeAttribute::StrokeWidth) | only(ShapeAttribute::Stroked));
        record_script_numbers(line_width, {look.stroke_width});
    });
}

const ScriptCommands commands = {fill_command, width_command};

} // namespace
