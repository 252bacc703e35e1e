#include "tavolin/selection/selection_records.h"

#include "tavolin/document/canvas.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/selection/layer_changes.h"
#include "tavolin/selection/selection.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/shapes/frisket.h"
#include "tavolin/shapes/frisket_block.h"
#include "tavolin/shapes/frisket_text.h"

#include <algorithm>
#include <vector>

namespace
{

constexpr uint16_t rectangle_opcode = 25, deselect_opcode = 30, outline_opcode = 293;
constexpr uint16_t with_undo = 0x100; // asks for an undo step
constexpr int32_t longest_piece = 32000;
constexpr int16_t smooth_edges = 1;

SelectionMode mode_of(int16_t number)
{
    return SelectionMode(std::clamp<int16_t>(number, 0, 2));
}

// --- Rectangles

// Older records end before the edges, or before the mode.
struct RectangleRecord {
    Rect area = {};
    int16_t smooth = smooth_edges;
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
        select_rectangle(current_document(), record.area, mode_of(record.mode));
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

// --- Outlines: one frisket

class FrisketList
{
public:
    ~FrisketList() { frisket_list_dispose(m_head); }
    ListHead& Head() { return m_head; }
    const frisket& First() const { return static_cast<const frisket&>(*m_head.next); }

private:
    ListHead m_head;
};

struct OutlineRecord {
    int16_t mode = 0;
    int16_t smooth = smooth_edges;
    std::vector<uint32_t> block;
};

std::vector<uint32_t> block_of(owned_frisket path)
{
    FrisketList list;
    list_append(&list.Head(), path.release());
    return build_frisket_block(list.Head(), 0);
}

ScriptRecordHeader header_of(const OutlineRecord& record, uint16_t flags)
{
    return {outline_opcode, flags, int32_t(record.block.size() * 4) + 12};
}

// In pieces, as every session takes them.
template <class Put>
void put_block(const std::vector<uint32_t>& block, const Put& put)
{
    const auto* bytes = reinterpret_cast<const uint8_t*>(block.data());
    for (int32_t left = int32_t(block.size() * 4); left > 0; left -= longest_piece, bytes += longest_piece)
        put(bytes, std::min(left, longest_piece));
}

bool get_outline(const ScriptCall& call, OutlineRecord& record)
{
    const int32_t size = call.header.length - 12;
    if (size < 4 || size % 4 != 0 || size > 0xFFFFFF || !session_get_short(*call.session, record.mode) ||
        !session_get_short(*call.session, record.smooth))
        return false;
    record.block.resize(size_t(size / 4));
    auto* bytes = reinterpret_cast<uint8_t*>(record.block.data());
    for (int32_t left = size; left > 0; left -= longest_piece, bytes += longest_piece)
        if (!session_get_bytes(*call.session, bytes, std::min(left, longest_piece), ScriptValueType::Longs))
            return false;
    return true;
}

bool parse_outline(const ScriptCall& call)
{
    ScriptTextCursor& text = *call.text;
    OutlineRecord record;
    if (!text.ReadShort("op", record.mode, 0, 7))
        return false;
    const bool undo = text.MatchKeyword("create_undo");
    if ((text.MatchKeyword("antialias") && !text.ReadShort("", record.smooth, 0, 1)) || !text.ExpectEnd() ||
        !text.NextLineExpecting("frisket"))
        return false;
    owned_frisket path = read_frisket_text(text);
    if (!path || !text.NextLineExpecting("frisket_selection_end"))
        return false;
    record.block = block_of(std::move(path));
    ScriptSession& session = *call.session;
    session_put_header(session, header_of(record, undo ? with_undo : 0));
    session_put_short(session, record.mode);
    session_put_short(session, record.smooth);
    put_block(record.block, [&](const uint8_t* bytes, int32_t count) {
        session_put_bytes(session, bytes, count, ScriptValueType::Longs);
    });
    return true;
}

bool run_outline(const ScriptCall& call)
{
    OutlineRecord record;
    FrisketList list;
    if (!get_outline(call, record) || !read_frisket_block(list.Head(), record.block, false) ||
        list_count(&list.Head()) != 1)
        return false;
    if (call.mode == ScriptMode::PlayBack) {
        select_outline(current_document(), list.First().points, mode_of(record.mode));
        return true;
    }
    script_print_line("incremental_frisket_selection op " + std::to_string(record.mode) +
                      (call.header.word2 & with_undo ? " create_undo" : "") + " antialias " +
                      std::to_string(record.smooth));
    write_frisket_text(list.First());
    return script_print_line("frisket_selection_end");
}

bool outline_command(const ScriptCall& call)
{
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("incremental_frisket_selection", outline_command);
        register_script_opcode(outline_opcode, outline_command, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        return parse_outline(call);
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    default:
        return run_outline(call);
    }
}

// --- Ending it. Before version 6 both words also left the current layer.

void play_deselect(const ScriptCall& call)
{
    constexpr int16_t first_apart = 6;
    const bool both = call.node && call.node->script_version < first_apart;
    const bool ends_selection = call.header.word2 & 1;
    if (both || ends_selection)
        clear_selection(current_document());
    if (both || !ends_selection)
        clear_current_layer(current_document(), true);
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

const ScriptCommands commands = {rectangle_command, outline_command, deselect_command};

} // namespace

void record_rectangle_selection(const Rect& area, SelectionMode mode)
{
    record_script_header({rectangle_opcode, 0, RectangleRecord::length});
    for (const int16_t value : {area.top, area.left, area.bottom, area.right, smooth_edges, int16_t(mode)})
        record_script_short(value);
}

void record_outline_selection(std::span<const TNxPoint> corners, SelectionMode mode)
{
    if (!is_script_recording() || corners.empty())
        return;
    owned_frisket path(new frisket);
    path->flags = frisket_flag::active | frisket_flag::picked;
    path->opacity = 0xFFFF;
    path->points.assign(corners.begin(), corners.end());
    if (path->points.front() != path->points.back())
        path->points.push_back(path->points.front());
    const OutlineRecord record = {int16_t(mode), smooth_edges, block_of(std::move(path))};
    record_script_header(header_of(record, with_undo));
    record_script_short(record.mode);
    record_script_short(record.smooth);
    put_block(record.block,
              [](const uint8_t* bytes, int32_t count) { record_script_bytes(bytes, count, ScriptValueType::Longs); });
}
