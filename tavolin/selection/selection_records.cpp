#include "tavolin/selection/selection_records.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/selection.h"
#include "tavolin/document/selection_edges.h"
#include "tavolin/layers/layer_changes.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/selection/selection_shapes.h"

#include <algorithm>
#include <string>

namespace
{

constexpr uint16_t rectangle_opcode = 25, deselect_opcode = 30;

SelectionMode mode_of(int16_t number)
{
    return SelectionMode(std::clamp<int16_t>(number, 0, 2));
}

// --- Rectangles

// Older records end before the edges, or before the mode.
struct RectangleRecord {
    Rect area = {};
    int16_t smooth = 1;
    int16_t mode = 0;
    static constexpr int32_t length = 20, without_edges = 18, without_mode = 16;
};

void put_rectangle(ScriptSession& session, const RectangleRecord& record)
{
    session_put_header(session, {rectangle_opcode, 0, RectangleRecord::length});
    for (const int16_t value :
         {record.area.top, record.area.left, record.area.bottom, record.area.right, record.smooth, record.mode})
        session_put_short(session, value);
}

bool get_rectangle(const ScriptCall& call, RectangleRecord& record)
{
    ScriptSession& session = *call.session;
    const int32_t length = call.header.length;
    if (length < RectangleRecord::without_mode)
        return false;
    for (int16_t* value : {&record.area.top, &record.area.left, &record.area.bottom, &record.area.right})
        if (!session_get_short(session, *value))
            return false;
    return (length < RectangleRecord::length || session_get_short(session, record.smooth)) &&
           (length < RectangleRecord::without_edges || session_get_short(session, record.mode));
}

bool parse_rectangle(const ScriptCall& call)
{
    ScriptTextCursor& text = *call.text;
    RectangleRecord record;
    Rect& area = record.area;
    if (!text.ReadShort("top", area.top, -32767, 32767) || !text.ReadShort("left", area.left, -32767, 32767) ||
        !text.ReadShort("bottom", area.bottom, -32767, 32767) || !text.ReadShort("right", area.right, -32767, 32767) ||
        (text.MatchKeyword("style") && !text.ReadShort("", record.mode, 0, 2)) ||
        (text.MatchKeyword("antialias") && !text.ReadShort("", record.smooth, 0, 1)) || !text.ExpectEnd())
        return false;
    put_rectangle(*call.session, record);
    return true;
}

bool print_rectangle(const ScriptCall& call, const RectangleRecord& record)
{
    std::string line = "rectangle_selection top " + std::to_string(record.area.top) + " left " +
                       std::to_string(record.area.left) + " bottom " + std::to_string(record.area.bottom) + " right " +
                       std::to_string(record.area.right);
    if (call.header.length >= RectangleRecord::without_edges)
        line += " style " + std::to_string(record.mode);
    if (call.header.length >= RectangleRecord::length)
        line += " antialias " + std::to_string(record.smooth);
    return script_print_line(line);
}

bool rectangle_command(const ScriptCall& call)
{
    RectangleRecord record;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("rectangle_selection", rectangle_command);
        register_script_opcode(rectangle_opcode, rectangle_command, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        return parse_rectangle(call);
    case ScriptMode::PrintText:
        return get_rectangle(call, record) && print_rectangle(call, record);
    case ScriptMode::PlayBack:
        if (!get_rectangle(call, record))
            return false;
        set_selection_edges_smooth(record.smooth);
        rect_mapping_map_rect(playback_mapping(call), record.area);
        make_rectangle_selection(current_document(), record.area, mode_of(record.mode));
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

// --- Ending it. Before version 6 both words also left the current layer.

void play_deselect(const ScriptCall& call)
{
    constexpr int16_t first_apart = 6;
    const bool both = call.node && call.node->script_version < first_apart;
    const bool ends_selection = call.header.word2 & 1;
    canvas* const document = current_document();
    if (both || ends_selection)
        clear_selection(document);
    if (both || !ends_selection)
        clear_current_layer(document, true);
}

bool deselect_command(const ScriptCall& call)
{
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword_unique("sel_none", deselect_command, true);
        register_script_keyword_unique("deselect", deselect_command, false);
        register_script_opcode(deselect_opcode, deselect_command, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        if (!call.text->ExpectEnd())
            return false;
        session_put_header(*call.session, {deselect_opcode, call.first_mark, 8});
        return true;
    case ScriptMode::PrintText:
        return script_print_line(call.header.word2 & 1 ? "sel_none" : "deselect");
    case ScriptMode::PlayBack:
        play_deselect(call);
        return true;
    case ScriptMode::Describe:
        return true;
    }
    return false;
}

const ScriptCommands commands = {rectangle_command, deselect_command};

} // namespace

void record_rectangle_selection(const Rect& area, SelectionMode mode)
{
    record_script_header({rectangle_opcode, 0, RectangleRecord::length});
    for (const int16_t value :
         {area.top, area.left, area.bottom, area.right, int16_t(selection_edges_are_smooth()), int16_t(mode)})
        record_script_short(value);
}
