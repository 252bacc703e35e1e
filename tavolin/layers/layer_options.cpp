#include "tavolin/layers/layer_options.h"

#include "bristlon/store/methods.h"
#include "tavolin/document/canvas.h"
#include "tavolin/engine/engine_state.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/upcalls/brush_feedback.h"
#include "tavolin/upcalls/interface_state.h"
#include "tavolin/upcalls/layer_marks.h"

#include <utility>

namespace
{

void set_layer_indicators(bool on)
{
    if (layer_indicators_shown() != on)
        toggle_layer_indicators();
}

// Records of both options follow one another when both are on.
void play_preserve_transparency(bool on)
{
    set_pick_up_underlying_color(false);
    set_preserve_transparency(on);
}

struct LayerOption {
    uint16_t control;
    const char* keyword;
    void (*set)(bool on);
};
constexpr LayerOption options[] = {
    {127, "preserve_transparency", play_preserve_transparency},
    {129, "pick_up_underlying_color", set_pick_up_underlying_color},
    {66, "drop_with_mask", set_drop_with_mask},
    {65, "show_selection_marquee", set_layer_indicators},
    {126, "auto_select_layer", set_auto_select_layer},
};

bool dropped_is_selected = false, clicks_select = false;

void set_painting_option(bool& option, int16_t object, uint16_t control, bool on)
{
    const bool changes = std::exchange(option, on) != on;
    const canvas* const document = current_document();
    if (changes && document && document->current_layer && document->current_layer->type == CruiserType::Image) {
        prepare_paint_target();
        set_pen_type();
    }
    SetObjectsState(object, on, true);
    record_control_short(control, on);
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

const ScriptCommands commands = {option_command<0>, option_command<1>, option_command<2>, option_command<3>,
                                 option_command<4>};
const KeptWhilePlaying<layer_indicators_shown, set_layer_indicators> painters_indicators;
const KeptWhilePlaying<auto_select_layer, set_auto_select_layer> painters_choice;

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
    set_painting_option(engine_state().preserve_transparency, objects::preserve_transparency, options[0].control, on);
    if (picks_up_underlying_color())
        record_control_short(options[1].control, true);
}

void set_pick_up_underlying_color(bool on)
{
    set_painting_option(engine_state().pick_up_underlying_color, objects::pick_up_underlying_color, options[1].control,
                        on);
}

void record_layer_options()
{
    record_control_short(options[0].control, preserves_transparency());
    if (picks_up_underlying_color())
        record_control_short(options[1].control, true);
}

bool drops_select()
{
    return dropped_is_selected;
}

void set_drop_with_mask(bool on)
{
    dropped_is_selected = on;
    record_control_short(options[2].control, on);
    set_ui_state(kDropSelects, on);
}

bool auto_select_layer()
{
    return clicks_select;
}

void set_auto_select_layer(bool on)
{
    clicks_select = on;
    SetObjectsState(objects::auto_select_layer, on, true);
    record_control_short(options[4].control, on);
}
