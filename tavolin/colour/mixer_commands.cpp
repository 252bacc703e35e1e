#include "tavolin/colour/mixer_commands.h"

#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/colour/colour_choice.h"
#include "tavolin/colour/mixer_colours.h"
#include "tavolin/colour/mixer_files.h"
#include "tavolin/colour/mixer_pad.h"
#include "tavolin/colour/mixer_pickup.h"
#include "tavolin/interface/object_ids.h"
#include "tavolin/interface/objects.h"
#include "tavolin/scripts/script_text.h"

#include <algorithm>

namespace
{

constexpr uint16_t brush_size_control = 165;
constexpr char brush_size_keyword[] = "mixer_brush_size_slider";

void set_brush_size(Fixed size)
{
    CColorMixerPad::Instance().SetBrushSize(std::clamp(float(size) / 65536, least_mixer_brush, greatest_mixer_brush));
    SetObjectsValue(objects::mixer_brush_size, size, true);
}

bool brush_size_command(const ScriptCall& call)
{
    Fixed size = 0;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword(brush_size_keyword, brush_size_command);
        register_script_control(brush_size_control, brush_size_command, true);
        return true;
    case ScriptMode::ParseText:
        return script_parse_control_value(call, brush_size_control, ControlForm::Percent);
    case ScriptMode::PrintText:
        return session_get_long(*call.session, size) &&
               script_print_control_value(brush_size_keyword, size, ControlForm::Percent);
    case ScriptMode::PlayBack:
        if (!session_get_long(*call.session, size))
            return false;
        set_brush_size(size);
        record_mixer_brush_size();
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

const ScriptCommands commands = {brush_size_command};

} // namespace

void record_mixer_brush_size()
{
    record_control_long(brush_size_control, Fixed(CColorMixerPad::Instance().BrushSize() * 65536));
}

void clear_mixer_pad()
{
    note_mixer_change();
    CColorMixerPad::Instance().Clear();
}

void change_mixer_background()
{
    uint8_t prompt[256] = {0};
    wstring_to_pstring(StringTable::Instance().Lookup(L"Mixer Palette", L"Background"), prompt);
    MixerView view = CColorMixerPad::Instance().View();
    uint32_t chosen = 0;
    if (!pick_color_dialog(view.background & 0xFFFFFF, chosen, prompt))
        return;
    note_mixer_change();
    view.background = 0xFF000000 | chosen;
    CColorMixerPad::Instance().SetView(view);
}

void reset_mixer_colors()
{
    note_mixer_change();
    mixer_colors_reset();
}

void switch_dirty_brush()
{
    toggle_dirty_brush();
    SetObjectsState(objects::dirty_brush, dirty_brush_mode(), true);
}

void switch_subtractive_mixing()
{
    note_mixer_change();
    CColorMixerPad::Instance().ToggleSubtractive();
}
