#include "tavolin/painting/stroke_script.h"

#include "bristlon/engine/engine.h"
#include "bristlon/shared/fixed_math.h"
#include "bristlon/store/methods.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/brushes/variant_swap.h"
#include "tavolin/colour/told_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/engine/stroke_state.h"
#include "tavolin/painting/digital_wet_commands.h"
#include "tavolin/painting/ink_eraser.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/painting/stroke.h"
#include "tavolin/painting/stroke_options.h"
#include "tavolin/painting/stroke_records.h"
#include "tavolin/scripts/held_records.h"
#include "tavolin/scripts/recording_headers.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/undo/unchanged_steps.h"
#include "tavolin/upcalls/scripted_work.h"

namespace
{

constexpr uint16_t start_opcode = 1;
constexpr uint16_t end_opcode = 3;

struct PointKeyword {
    const char* keyword;
    uint16_t opcode;
    uint16_t run_opcode;
};
constexpr PointKeyword point_keywords[] = {{"pnt", 2, 53}, {"pnt6", 295, 296}, {"pnt9", 334, 335}};

std::vector<BrushSavePnt>& waiting_points()
{
    static std::vector<BrushSavePnt> points;
    return points;
}

PointRounding& point_rounding()
{
    static PointRounding rounding;
    return rounding;
}

bool stroke_is_recorded = false; // else points come from a text

void stroke_points_flush_recording()
{
    if (!stroke_is_recorded || waiting_points().empty())
        return;
    const std::vector<BrushSavePnt> points = std::exchange(waiting_points(), {});
    write_point_record(points, record_script_bytes);
}

// --- Text

bool parse_pen_value(ScriptTextCursor& text, const char* keyword, Fixed& value)
{
    return text.AtEnd() || !text.MatchKeyword(keyword) || text.ReadFixed({}, value, 0, 1);
}

bool parse_point(const ScriptCall& call)
{
    ScriptTextCursor& text = *call.text;
    BrushSavePnt point = {.pressure = 0x10000};
    if (!text.ReadFixed("x", point.x) || !text.ReadFixed("y", point.y) || !text.ReadLong("time", point.time) ||
        !parse_pen_value(text, "prs", point.pressure) || !parse_pen_value(text, "tlt", point.tilt) ||
        !parse_pen_value(text, "brg", point.bearing) || !parse_pen_value(text, "whl", point.wheel) ||
        !parse_pen_value(text, "rot", point.rotation) || !text.ExpectEnd())
        return false;
    waiting_points().push_back(point);
    if (waiting_points().size() == most_points_in_run)
        put_waiting_points(*call.session);
    return true;
}

void print_point(const BrushSavePnt& point)
{
    const auto real = [](Fixed value) { return value / 65536.0; };
    char line[160];
    std::snprintf(line, sizeof line, "pnt x %7.2f y %7.2f time %ld prs %4.2f tlt %4.2f brg %4.2f whl %4.2f rot %4.2f",
                  real(point.x), real(point.y), long(point.time), real(point.pressure), real(point.tilt),
                  real(point.bearing), real(point.wheel), real(point.rotation));
    script_print_line(line);
}

// --- Playback

bool start_playback(ScriptPlaybackNode& node)
{
    node.stroke_open = true;
    node.first_point_pending = true;
    node.painted_from.reset();
    begin_ink_eraser();
    get_variant_swap().SwapIn();
    const StrokeVerdict verdict = judge_stroke(StrokeCaller::Script);
    node.skip_points = verdict != StrokeVerdict::Paint;
    if (!node.skip_points)
        set_pen_type();
    return verdict != StrokeVerdict::Refuse;
}

Point origin_of_paint_target()
{
    return {paint_target_origin_v(nullptr), paint_target_origin_h(nullptr)};
}

bool replay_stroke_point(BrushSavePnt point, ScriptPlaybackNode& node)
{
    if (node.skip_points)
        return true;
    const Point origin = node.painted_from.value_or(origin_of_paint_target());
    point.x = fixed_sum(point.x, origin.h * 65536);
    point.y = fixed_sum(point.y, origin.v * 65536);
    rect_mapping_map_brush_point(node.mapping, point);
    if (!std::exchange(node.first_point_pending, false)) {
        stroke_continue_to(point);
        return true;
    }
    if (!test_brush_buffers_allocated()) {
        show_alert_message(message_out_of_memory);
        return false;
    }
    stroke_begin_at(point);
    return true;
}

bool play_points(const ScriptCall& call)
{
    std::vector<BrushSavePnt> points;
    if (!read_point_record(*call.session, call.header, points))
        return false;
    return std::all_of(points.begin(), points.end(), [&](const BrushSavePnt& point) {
        return replay_stroke_point(point, *call.node) && paint_played_movie(*call.node, point.time);
    });
}

bool print_points(const ScriptCall& call)
{
    std::vector<BrushSavePnt> points;
    if (!read_point_record(*call.session, call.header, points))
        return false;
    std::for_each(points.begin(), points.end(), print_point);
    return true;
}

// --- The commands

bool stroke_start_command(const ScriptCall& call)
{
    constexpr BareScriptCommand command = {"stroke_start", start_opcode, ScriptNeeds::Picture | ScriptNeeds::Quiet};
    if (call.mode == ScriptMode::PlayBack)
        return start_playback(*call.node);
    if (call.mode == ScriptMode::ParseText)
        waiting_points().clear();
    return run_bare_script_command(call, command, stroke_start_command, [] {});
}

// After the stroke. Where a script plays, there may be other paint below it, or none: only the recording knows which
// strokes were steps of Undo.
constexpr const char* unchanged_keyword = "stroke_without_change";

bool unchanged_command(const ScriptCall& call)
{
    switch (call.mode) {
    case ScriptMode::ParseText:
        if (!call.text->ExpectEnd())
            return false;
        session_put_opcode_word(*call.session, end_opcode, 1);
        return true;
    case ScriptMode::PrintText:
        return script_print_line(unchanged_keyword);
    case ScriptMode::PlayBack:
        if (canvas* const document = current_document(); document && drop_newest_step_without_change(*document))
            record_stroke_without_change();
        return true;
    default:
        return true;
    }
}

bool stroke_end_command(const ScriptCall& call)
{
    if (call.mode == ScriptMode::Register)
        register_script_keyword_unique(unchanged_keyword, unchanged_command, true);
    else if (call.header.word2 & 1)
        return unchanged_command(call);
    constexpr BareScriptCommand command = {"stroke_end", end_opcode, ScriptNeeds::Picture};
    if (call.mode == ScriptMode::PlayBack) {
        stroke_end_playback(*call.node);
        return true;
    }
    if (call.mode == ScriptMode::ParseText)
        put_waiting_points(*call.session);
    return run_bare_script_command(call, command, stroke_end_command, [] {});
}

bool point_command(const ScriptCall& call)
{
    switch (call.mode) {
    case ScriptMode::Register:
        write_before_script_records(stroke_points_flush_recording);
        for (const PointKeyword& point : point_keywords) {
            register_script_keyword(point.keyword, point_command);
            register_script_opcode(point.opcode, point_command, ScriptNeeds::Picture | ScriptNeeds::Quiet);
            register_script_opcode(point.run_opcode, point_command, ScriptNeeds::Picture | ScriptNeeds::Quiet);
        }
        return true;
    case ScriptMode::ParseText:
        return parse_point(call);
    case ScriptMode::PrintText:
        return print_points(call);
    case ScriptMode::PlayBack:
        return play_points(call);
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

const ScriptCommands commands = {stroke_start_command, point_command, stroke_end_command};

} // namespace

void put_waiting_points(ScriptSession& session)
{
    if (!waiting_points().empty()) {
        write_point_record(waiting_points(), [&](const void* data, int32_t byte_count, ScriptValueType type) {
            session_put_bytes(session, data, byte_count, type);
        });
    }
    waiting_points().clear();
}

BrushSavePnt record_stroke_start(const BrushSavePnt& point)
{
    waiting_points().clear();
    point_rounding() = {};
    stroke_is_recorded = true;
    tell_turned_view(stroke_state().stroke_document);
    tell_mixer_paint();
    tell_color_tone();
    if (current_variant().color_variability_type == ColorVariabilityType::ColorSet)
        tell_painted_color_set();
    record_script_opcode(start_opcode);
    record_painted_from(origin_of_paint_target());
    if (stroke_state().wash_dries)
        record_dry_command();
    return record_stroke_point(point);
}

BrushSavePnt record_stroke_point(const BrushSavePnt& point)
{
    if (!is_script_recording())
        return point;
    const BrushSavePnt rounded = point_rounding().Round(point);
    waiting_points().push_back(rounded);
    if (waiting_points().size() == most_points_in_run)
        stroke_points_flush_recording();
    return rounded;
}

void record_stroke_end()
{
    record_script_opcode(end_opcode);
    stroke_is_recorded = false;
}

void record_stroke_without_change()
{
    record_script_header({end_opcode, 1, 8});
}

void stroke_end_playback(ScriptPlaybackNode& node)
{
    if (!std::exchange(node.stroke_open, false))
        return;
    if (!node.skip_points)
        stroke_finish();
    stroke_state().wash_dries = false; // of a stroke that did not come about
    node.painted_from.reset();
    get_variant_swap().SwapOut();
    end_ink_eraser();
}
