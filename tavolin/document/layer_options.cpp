#include "tavolin/document/layer_options.h"

#include "bristlon/store/methods.h"
#include "tavolin/document/canvas.h"
#include "tavolin/interface/layer_controls.h"
#include "tavolin/interface/objects.h"
#include "tavolin/painting/engine_state.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/scripts/script_text.h"

namespace
{

struct LayerOption {
    uint16_t control;
    const char* keyword;
    int16_t object;
    bool EngineState::*value;
    void (*set)(bool on);
};
constexpr LayerOption options[] = {
    {127, "preserve_transparency", kPreserveTransparency, &EngineState::preserve_transparency,
     set_preserve_transparency},
    {129, "pick_up_underlying_color", kPickUpUnderlyingColor, &EngineState::pick_up_underlying_color,
     set_pick_up_underlying_color},
};

void set_option(const LayerOption& option, bool on)
{
    engine_state().*option.value = on;
    const canvas* const document = current_document();
    if (document && document->current_layer && document->current_layer->type == CruiserType::Image) {
        prepare_paint_target();
        set_pen_type();
    }
    SetObjectsState(option.object, on, true);
    record_control_short(option.control, on);
}

template <size_t row>
bool option_command(const ScriptCall& call)
{
    constexpr const LayerOption& option = options[row];
    int16_t on = 0;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword(option.keyword, option_command<row>);
        register_script_control(option.control, option_command<row>, false);
        return true;
    case ScriptMode::ParseText:
        return script_parse_control_checkbox(call, option.control);
    case ScriptMode::PrintText:
        return session_get_short(*call.session, on) && script_print_control_checkbox(option.keyword, on != 0);
    case ScriptMode::PlayBack:
        if (!session_get_short(*call.session, on))
            return false;
        option.set(on != 0);
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

const ScriptCommands commands = {option_command<0>, option_command<1>};

} // namespace

bool preserves_transparency()
{
    return engine_state().preserve_transparency;
}

bool picks_up_underlying_color()
{
    return engine_state().pick_up_underlying_color;
}

void set_preserve_transparency(bool on)
{
    set_option(options[0], on);
}

void set_pick_up_underlying_color(bool on)
{
    set_option(options[1], on);
}
