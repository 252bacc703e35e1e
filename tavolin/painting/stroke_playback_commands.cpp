#include "tavolin/painting/recorded_stroke.h"
#include "tavolin/undo/document_change.h"

#include "bristlon/store/methods.h"
#include "tavolin/brushes/variant_swap.h"
#include "tavolin/engine/stroke_state.h"
#include "tavolin/painting/ink_eraser.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/scripts/body_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/scripts/script_values.h"
#include "tavolin/upcalls/interface_state.h"

#include <algorithm>
#include <span>

namespace
{

constexpr BareScriptCommand record_command = {"stroke_record", 68, ScriptNeeds::Picture};
constexpr BareScriptCommand playback_command = {"stroke_playback", 69, ScriptNeeds::Picture};
constexpr BareScriptCommand stop_command = {"stroke_stop_playback", 70, ScriptNeeds::Picture};

// --- The recorded stroke itself, as its points were: the painter may have had it before a recording, or chosen
// another.

constexpr int32_t point_size = 32;
static_assert(sizeof(BrushSavePnt) == point_size);
constexpr BytesScriptCommand list_record = {"recorded_stroke", 250, int32_t(StrokePointList::most_points) * point_size};

void use_list(std::span<const uint8_t> stored, const RectMapping& mapping)
{
    constexpr Fixed farthest = 1 << 30; // beyond any picture
    StrokePointList& list = recorded_stroke().list;
    list.Clear();
    for (; stored.size() >= point_size; stored = stored.subspan(point_size)) {
        BrushSavePnt point;
        decode_script_value(stored.first(point_size), &point, point_size, ScriptValueType::Longs);
        rect_mapping_map_brush_point(mapping, point);
        point.x = std::clamp(point.x, -farthest, farthest);
        point.y = std::clamp(point.y, -farthest, farthest);
        list.Append(point);
    }
    list.Center();
    recorded_stroke().record_next_stroke = false;
}

bool list_command(const ScriptCall& call)
{
    return run_bytes_script_command(call, list_record, list_command, [&call](std::span<const uint8_t> stored) {
        use_list(stored, playback_mapping(call));
    });
}

void set_recorded_stroke(const RecordedStroke& stroke)
{
    recorded_stroke() = stroke;
    update_last_effect_items();
    set_ui_state(kStrokePlaybackOn, stroke.playback_mode);
}

const KeptWhilePlaying<recorded_stroke, set_recorded_stroke> painters;

// --- Switches

void await_stroke()
{
    forget_told_bytes(list_record);
    recorded_stroke().record_next_stroke = true;
    recorded_stroke().playback_mode = false;
    update_last_effect_items();
}

void set_playback_mode(bool on)
{
    recorded_stroke().playback_mode = on;
    update_last_effect_items();
}

// Playing these back records nothing.
bool stroke_record_command(const ScriptCall& call)
{
    return run_bare_script_command(call, record_command, stroke_record_command, await_stroke);
}

bool stroke_playback_command(const ScriptCall& call)
{
    return run_bare_script_command(call, playback_command, stroke_playback_command, [] { set_playback_mode(true); });
}

bool stroke_stop_playback_command(const ScriptCall& call)
{
    return run_bare_script_command(call, stop_command, stroke_stop_playback_command, [] { set_playback_mode(false); });
}

// --- A click that painted the recorded stroke

constexpr uint16_t click_opcode = 71;

struct PlaybackClick {
    BrushSavePnt point;
    bool centred = true;
};

template <class Put>
void put_click(const PlaybackClick& click, const Put& put)
{
    const ScriptRecordHeader header = {click_opcode, 0, 18};
    const int16_t centred = click.centred;
    put(&header, sizeof header, ScriptValueType::Header);
    put(&click.point.x, sizeof click.point.x, ScriptValueType::Longs);
    put(&click.point.y, sizeof click.point.y, ScriptValueType::Longs);
    put(&centred, sizeof centred, ScriptValueType::Shorts);
}

bool get_click(ScriptSession& session, PlaybackClick& click)
{
    int16_t centred = 0;
    if (!session_get_long(session, click.point.x) || !session_get_long(session, click.point.y) ||
        !session_get_short(session, centred))
        return false;
    click.centred = centred != 0;
    return true;
}

// The keyword without a place is that of the playback mode.
bool parse_click(const ScriptCall& call)
{
    ScriptTextCursor& text = *call.text;
    if (text.AtEnd())
        return stroke_playback_command(call);
    PlaybackClick click;
    if (!text.ReadFixed("x", click.point.x) || !text.ReadFixed("y", click.point.y))
        return false;
    click.centred = text.MatchKeyword("centered");
    if (!text.ExpectEnd())
        return false;
    put_click(click, [&](const void* data, int32_t byte_count, ScriptValueType type) {
        session_put_bytes(*call.session, data, byte_count, type);
    });
    return true;
}

bool print_click(const PlaybackClick& click)
{
    char line[80];
    std::snprintf(line, sizeof line, "stroke_playback x %10.5f y %10.5f%s", click.point.x / 65536.0,
                  click.point.y / 65536.0, click.centred ? " centered" : "");
    return script_print_line(line);
}

void play_click(PlaybackClick click, const ScriptPlaybackNode& node)
{
    rect_mapping_map_brush_point(node.mapping, click.point);
    begin_ink_eraser();
    get_variant_swap().SwapIn();
    if (check_stroke_preconditions(StrokeCaller::Script)) {
        set_pen_type();
        play_stroke_at_click(click.point, click.centred);
    }
    get_variant_swap().SwapOut();
    end_ink_eraser();
}

bool stroke_click_command(const ScriptCall& call)
{
    PlaybackClick click;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword(playback_command.keyword, stroke_click_command);
        register_script_opcode(click_opcode, stroke_click_command, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        return parse_click(call);
    case ScriptMode::PrintText:
        return get_click(*call.session, click) && print_click(click);
    case ScriptMode::PlayBack:
        if (!get_click(*call.session, click))
            return false;
        play_click(click, *call.node);
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

// Text with the keyword that two of them share goes to the last.
const ScriptCommands commands = {list_command, stroke_record_command, stroke_playback_command,
                                 stroke_stop_playback_command, stroke_click_command};

} // namespace

void tell_recorded_stroke()
{
    const StrokePointList& list = recorded_stroke().list;
    if (list.IsEmpty())
        return;
    std::vector<uint8_t> stored;
    for (BrushSavePnt point : list.Points()) {
        point.x += list.CentreH();
        point.y += list.CentreV();
        stored.resize(stored.size() + point_size);
        encode_script_value(&point, point_size, ScriptValueType::Longs, std::span(stored).last(point_size));
    }
    tell_script_bytes(list_record, stored);
}

void play_stroke_at_click(const BrushSavePnt& point, bool centred)
{
    tell_recorded_stroke();
    put_click({point, centred}, record_script_bytes);
    paint_at_point(point, centred, {.check_abort = true});
    finish_painting(*stroke_state().stroke_document);
}

void start_stroke_recording()
{
    await_stroke();
    record_script_opcode(record_command.opcode);
}

void toggle_stroke_playback()
{
    const bool on = !recorded_stroke().playback_mode;
    set_playback_mode(on);
    record_script_opcode(on ? playback_command.opcode : stop_command.opcode);
    set_ui_state(kStrokePlaybackOn, on);
}

void toggle_use_stroke_data()
{
    bool& use = recorded_stroke().use_stroke_data;
    use = !use;
    set_ui_state(kUsesStrokeData, use);
}
