#include "tavolin/brushes/control_scripts.h"

#include "bristlon/shared/fixed_math.h"
#include "platform/toolbox/fixed.h"
#include "tavolin/brushes/brush_controls.h"
#include "tavolin/brushes/control_table.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/scripts/value_descriptors.h"

namespace
{

using Form = BrushControl::Form;

bool read_value(const ScriptCall& call, const BrushControl& control, Fixed& value)
{
    if (control.IsWide())
        return session_get_long(*call.session, value);
    int16_t number = 0;
    if (!session_get_short(*call.session, number))
        return false;
    value = number;
    return true;
}

bool parse_value(const ScriptCall& call, const BrushControl& control)
{
    if (control.form == Form::CheckBox)
        return script_parse_control_checkbox(call, control.id);
    if (control.form == Form::PopUp)
        return script_parse_control_short(call, control.id);
    return script_parse_control_value(call, control.id, ControlForm(control.form));
}

bool print_value(const BrushControl& control, Fixed value)
{
    if (control.form == Form::CheckBox)
        return script_print_control_checkbox(control.keyword, value != 0);
    if (control.form == Form::PopUp)
        return script_print_name_int(control.keyword, int16_t(value));
    return script_print_control_value(control.keyword, value, ControlForm(control.form));
}

void describe_value(const BrushControl& control, ScriptPosition position)
{
    constexpr const char* name = "value";
    const ControlRange& range = control.range;
    if (control.form == Form::CheckBox)
        script_describe_flag(name, position);
    else if (control.form == Form::PopUp)
        script_describe_short_pair(name, position, int16_t(range.least), int16_t(range.greatest));
    else
        script_describe_long(name, position, nearest_fixed(range.least), nearest_fixed(range.greatest));
}

// Lengths in pixels grow with a script that plays into a larger area.
Fixed scaled_value(const ScriptCall& call, const BrushControl& control, Fixed value)
{
    if (!call.node || !call.node->mapping.active)
        return value;
    const Fixed scale = call.node->mapping.scale_h;
    if (control.effects & BrushControl::kLength)
        return FixMul(value, scale);
    return control.effects & BrushControl::kLogLength ? value + fixed_log(scale) : value;
}

} // namespace

bool run_control_command(const ScriptCall& call, const BrushControl& control, ScriptCommandProc proc)
{
    Fixed value = 0;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword(control.keyword, proc);
        register_script_control(control.id, proc, control.IsWide());
        return true;
    case ScriptMode::ParseText:
        return parse_value(call, control);
    case ScriptMode::PrintText:
        return read_value(call, control, value) && print_value(control, value);
    case ScriptMode::PlayBack:
        if (!read_value(call, control, value))
            return false;
        set_brush_control(control.id, scaled_value(call, control, value));
        commit_brush_control(control.id);
        return true;
    case ScriptMode::Describe:
        describe_value(control, session_tell(*call.session));
        return session_skip_record(*call.session, call.header);
    }
    return false;
}
