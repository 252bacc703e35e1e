#include "tavolin/cloning/clone_scripts.h"

#include "tavolin/brushes/variant_swap.h"
#include "tavolin/document/canvas.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/materials/clone_source.h"
#include "tavolin/scripts/number_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/scripts/settings_commands.h"
#include "tavolin/scripts/string_commands.h"
#include "tavolin/upcalls/carried_objects.h"
#include "tavolin/upcalls/document_windows.h"
#include "tavolin/upcalls/interface_state.h"

#include <algorithm>

// Cloning in scripts: the source, its points, and how they are meant.

namespace
{

// --- set_clone_source "NAME": an open document. Without it the source stays, so that scripts can be played with
// another one; if there is none, it is the picture that the script brings. An empty name: there is none.

constexpr uint16_t source_opcode = 76;

canvas* brought_source(const std::string& name)
{
    canvas* const painted_on = current_document();
    if (!painted_on || clone_points().clone_source)
        return nullptr;
    canvas* const source = open_brought_document(name);
    set_current_picture(painted_on);
    return source;
}

void play_source(const std::string& name)
{
    if (name.empty()) {
        forget_clone_source(clone_points().clone_source);
        rebuild_window_menu();
        return record_clone_source();
    }
    canvas* const open = picture_in_script(name);
    if (canvas* const source = open ? open : brought_source(name))
        choose_clone_source(*source);
}

bool source_command(const ScriptCall& call)
{
    return run_name_script_command(call, {"set_clone_source", source_opcode}, source_command,
                                   [](const std::string& name) {
                                       play_source(name);
                                       return true;
                                   });
}

// --- Points, as clicks set them

constexpr ScriptNumberField point_fields[] = {{"X", ScriptNumber::Short}, {"Y", ScriptNumber::Short}};
constexpr NumberScriptCommand source_point = {"clone_src_add", 277, ScriptNeeds::Picture, point_fields};
constexpr NumberScriptCommand any_click = {"clone_click", 254, ScriptNeeds::Picture, point_fields};
constexpr NumberScriptCommand destination_point = {"clone_dest_add", 278, ScriptNeeds::Picture, point_fields};

CloneClick click_at(const ScriptCall& call, ScriptNumbers place)
{
    CloneClick click = {current_document(), {int16_t(place[1]), int16_t(place[0])}};
    rect_mapping_map_point(current_picture_mapping(call), click.point);
    return click;
}

// A script that is applied to every frame of a movie goes on with the frames of a movie that is cloned.
bool movie_stays_source()
{
    const ScriptPlaybackNode* const script = current_playback();
    return script && script->mode == PlaybackMode::MovieFrames && clone_source_is_movie() &&
           clone_points().clone_source != current_document();
}

bool source_point_command(const ScriptCall& call)
{
    return run_number_script_command(call, source_point, source_point_command, [&call](ScriptNumbers place) {
        if (!movie_stays_source())
            set_clone_source_at_click(click_at(call, place));
    });
}

// From before there were types with several points.
bool any_click_command(const ScriptCall& call)
{
    return run_number_script_command(call, any_click, any_click_command, [&call](ScriptNumbers place) {
        if (current_variant().clone_type > CloneType::NormalClone1)
            set_clone_type(uint8_t(CloneType::NoOffsetClone0), false, true);
        set_clone_source_at_click(click_at(call, place));
    });
}

struct PointMove {
    int16_t is_source = 0, index = 0;
    double dh = 0, dv = 0;
};
constexpr SettingsCommand move_record = {"clone_move", 286};

std::vector<ScriptSetting> settings_of(PointMove& move)
{
    constexpr SettingLimits farthest = {-64000, 64000};
    return {short_setting("is_source", move.is_source, {0, 1}), short_setting("index", move.index, {0, 3}),
            double_setting("dx", move.dh, farthest, "%f"), double_setting("dy", move.dv, farthest, "%f")};
}

bool move_command(const ScriptCall& call)
{
    PointMove move;
    return run_settings_command(call, move_record, move_command, settings_of(move), [&] {
        const RectMapping& mapping = current_picture_mapping(call);
        move.dh *= mapping.scale_h / 65536.0;
        move.dv *= mapping.scale_v / 65536.0;
        move_clone_point(move.is_source != 0, move.index, move.dh, move.dv);
        record_clone_move(move.is_source != 0, move.index, move.dh, move.dv);
    });
}

bool destination_point_command(const ScriptCall& call)
{
    return run_number_script_command(call, destination_point, destination_point_command, [&call](ScriptNumbers place) {
        set_clone_destination_at_click(click_at(call, place));
    });
}

// --- Choices

struct CloneChoice {
    const char* keyword;
    uint16_t control;
    void (*set)(int16_t value);
};
constexpr CloneChoice choices[] = {
    {"clone_type", 78,
     [](int16_t type) {
         const ToolVariantInUse in_use;
         set_clone_type(uint8_t(std::clamp<int16_t>(type, 0, 8)), false, true);
     }},
    {"obey_source_selection", 79, [](int16_t on) { set_obey_source_selection(on != 0); }},
    {"copy_source_selection", 80, [](int16_t on) { set_copy_source_selection(on != 0); }},
    {"4_pt_tiling", 81, [](int16_t on) { set_four_point_tiling(on != 0); }},
};

template <size_t row>
bool choice_command(const ScriptCall& call)
{
    constexpr const CloneChoice& choice = choices[row];
    int16_t value = 0;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword(choice.keyword, choice_command<row>);
        register_script_control(choice.control, choice_command<row>, false);
        return true;
    case ScriptMode::ParseText:
        return script_parse_control_short(call, choice.control);
    case ScriptMode::PrintText:
        return session_get_short(*call.session, value) && script_print_name_int(choice.keyword, value);
    case ScriptMode::PlayBack:
        if (!session_get_short(*call.session, value))
            return false;
        choice.set(value);
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

const ScriptCommands commands = {source_command,    source_point_command,      any_click_command,
                                 move_command,      destination_point_command, choice_command<0>,
                                 choice_command<1>, choice_command<2>,         choice_command<3>};

} // namespace

void record_clone_move(bool is_source, int index, double dh, double dv)
{
    PointMove move = {is_source, int16_t(index), dh, dv};
    record_settings(move_record, settings_of(move));
}
