#include "tavolin/selection/path_records.h"

#include "tavolin/document/canvas.h"
#include "tavolin/document/picture_queries.h"
#include "tavolin/document/selection.h"
#include "tavolin/document/selection_edges.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/scripts/string_commands.h"
#include "tavolin/selection/selection_paths.h"
#include "tavolin/selection/selection_shapes.h"
#include "tavolin/shapes/frisket_block.h"
#include "tavolin/shapes/frisket_text.h"
#include "tavolin/undo/document_change.h"
#include "tavolin/undo/undo_steps.h"
#include "tavolin/undo/undo_suspension.h"
#include "tavolin/upcalls/selections.h"

#include <algorithm>
#include <iterator>
#include <span>
#include <string>
#include <utility>
#include <vector>

namespace
{

constexpr uint16_t selection_opcode = 26, clear_opcode = 27, increment_opcode = 293;
constexpr int16_t playback_name = 240;   // of the undo step
constexpr uint16_t with_undo = 0x100;    // asks for an undo step
constexpr uint16_t as_rectangle = 0x200; // a rectangle that was moved or scaled still counts as one
constexpr int32_t longest_piece = 32000; // of a block
constexpr int32_t largest_block = 0xFFFFFF;
constexpr Fixed largest_feather = 1000 * 0x10000;

// --- Blocks of paths, which end a record

template <class Put>
void put_block(const std::vector<uint32_t>& block, const Put& put)
{
    const auto* bytes = reinterpret_cast<const uint8_t*>(block.data());
    for (int32_t left = int32_t(block.size() * 4); left > 0; left -= longest_piece, bytes += longest_piece)
        put(bytes, std::min(left, longest_piece));
}

void record_block(const std::vector<uint32_t>& block)
{
    put_block(block,
              [](const uint8_t* bytes, int32_t count) { record_script_bytes(bytes, count, ScriptValueType::Longs); });
}

void write_block(ScriptSession& session, const std::vector<uint32_t>& block)
{
    put_block(block, [&](const uint8_t* bytes, int32_t count) {
        session_put_bytes(session, bytes, count, ScriptValueType::Longs);
    });
}

bool read_block(ScriptSession& session, int32_t size, frisket_list& paths)
{
    if (size < 8 || size % 4 != 0 || size > largest_block)
        return false;
    std::vector<uint32_t> block(size_t(size / 4));
    auto* bytes = reinterpret_cast<uint8_t*>(block.data());
    for (int32_t left = size; left > 0; left -= longest_piece, bytes += longest_piece)
        if (!session_get_bytes(session, bytes, std::min(left, longest_piece), ScriptValueType::Longs))
            return false;
    return read_frisket_block(paths, block, false);
}

bool parse_paths(ScriptTextCursor& text, int count, frisket_list& paths)
{
    for (int i = 0; i < count; ++i) {
        if (!text.NextLineExpecting("frisket"))
            return false;
        OwnedFrisket path = read_frisket_text(text);
        if (!path)
            return false;
        list_append(&paths, path.release());
    }
    return text.NextLineExpecting("frisket_selection_end") && text.ExpectEnd();
}

void print_paths(const frisket_list& paths)
{
    for (const frisket& path : list_members<frisket>(paths))
        write_frisket_text(path);
    script_print_line("frisket_selection_end");
}

// --- One path

struct IncrementRecord {
    int16_t mode = 0;
    int16_t smooth = 1;
    frisket_list paths;
    static constexpr int32_t length = 12; // without the block
};

SelectionMode mode_of(int16_t number)
{
    const auto mode = SelectionMode(number);
    const bool is_known =
        mode == SelectionMode::Replace || mode == SelectionMode::Subtract || mode == SelectionMode::Intersect;
    return is_known ? mode : SelectionMode::Add;
}

bool parse_increment(const ScriptCall& call)
{
    ScriptTextCursor& text = *call.text;
    IncrementRecord record;
    if (!text.ReadShort("op", record.mode, 0, 7))
        return false;
    const bool undo = text.MatchKeyword("create_undo");
    if ((text.MatchKeyword("antialias") && !text.ReadShort("", record.smooth, 0, 1)) || !text.ExpectEnd() ||
        !parse_paths(text, 1, record.paths))
        return false;
    const std::vector<uint32_t> block = build_frisket_block(record.paths, 0);
    ScriptSession& session = *call.session;
    session_put_header(session, {increment_opcode, undo ? with_undo : uint16_t(0),
                                 int32_t(block.size() * 4) + IncrementRecord::length});
    session_put_short(session, record.mode);
    session_put_short(session, record.smooth);
    write_block(session, block);
    return true;
}

bool run_increment(const ScriptCall& call)
{
    IncrementRecord record;
    if (!session_get_short(*call.session, record.mode) || !session_get_short(*call.session, record.smooth) ||
        !read_block(*call.session, call.header.length - IncrementRecord::length, record.paths) ||
        list_count(&record.paths) != 1)
        return false;
    if (call.mode == ScriptMode::PrintText) {
        script_print_line("incremental_frisket_selection op " + std::to_string(record.mode) +
                          (call.header.word2 & with_undo ? " create_undo" : "") + " antialias " +
                          std::to_string(record.smooth));
        print_paths(record.paths);
        return true;
    }
    set_selection_edges_smooth(record.smooth);
    rect_mapping_map_frisket_list(playback_mapping(call), record.paths);
    OwnedFrisket path(static_cast<frisket*>(record.paths.next));
    list_remove(path.get());
    const OwnedFrisket recorded(frisket_clone(*path));
    canvas& document = *current_document();
    const bool undo = call.header.word2 & with_undo;
    const auto select = [&] {
        const UndoSuspension no_step(document, !undo);
        return select_path(&document, std::move(path), mode_of(record.mode), PathStep(increment_opcode));
    };
    if (select())
        record_frisket_increment(*recorded, mode_of(record.mode), undo);
    return true;
}

bool increment_command(const ScriptCall& call)
{
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("incremental_frisket_selection", increment_command);
        register_script_opcode(increment_opcode, increment_command, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        return parse_increment(call);
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    default:
        return run_increment(call);
    }
}

// --- All paths

struct SelectionRecord {
    Rect area = {};
    Fixed feather = 0; // of the picture
    bool undo = false;
    bool is_rectangle = false;
    frisket_list paths;
    static constexpr int32_t length = 20; // without the block

    static uint16_t Flags(bool undo, bool is_rectangle)
    {
        return uint16_t(undo * with_undo | is_rectangle * as_rectangle);
    }
};

bool parse_selection(const ScriptCall& call)
{
    ScriptTextCursor& text = *call.text;
    SelectionRecord record;
    record.undo = text.MatchKeyword("create_undo");
    record.is_rectangle = text.MatchKeyword("rectangle");
    Rect& area = record.area;
    int16_t count = 0;
    if (!text.ReadShort("top", area.top, -32767, 32767) || !text.ReadShort("left", area.left, -32767, 32767) ||
        !text.ReadShort("bottom", area.bottom, -32767, 32767) || !text.ReadShort("right", area.right, -32767, 32767) ||
        !text.ReadShort("count", count, 0, 32767) || !text.ReadFixed("feather", record.feather, 0, 50) ||
        !text.ExpectEnd() || !parse_paths(text, count, record.paths))
        return false;
    const std::vector<uint32_t> block = build_frisket_block(record.paths, 0);
    ScriptSession& session = *call.session;
    session_put_header(session, {selection_opcode, SelectionRecord::Flags(record.undo, record.is_rectangle),
                                 int32_t(block.size() * 4) + SelectionRecord::length});
    for (const int16_t side : {area.top, area.left, area.bottom, area.right})
        session_put_short(session, side);
    session_put_long(session, record.feather);
    write_block(session, block);
    return true;
}

bool get_selection(ScriptSession& session, const ScriptRecordHeader& header, SelectionRecord& record)
{
    for (int16_t* side : {&record.area.top, &record.area.left, &record.area.bottom, &record.area.right})
        if (!session_get_short(session, *side))
            return false;
    record.undo = header.word2 & with_undo;
    record.is_rectangle = header.word2 & as_rectangle;
    return session_get_long(session, record.feather) &&
           read_block(session, header.length - SelectionRecord::length, record.paths);
}

// Of records that follow each other, only the last counts.
ScriptRecordHeader last_of_row(const ScriptCall& call)
{
    ScriptSession& session = *call.session;
    ScriptRecordHeader header = call.header;
    ScriptPosition payload = session_tell(session);
    for (;;) {
        ScriptRecordHeader next;
        if (!session_skip_record(session, header) || session_get_header(session, next) != ScriptRead::Done ||
            next.opcode != selection_opcode)
            break;
        header = next;
        payload = session_tell(session);
    }
    session_seek(session, payload);
    return header;
}

bool play_selection(const ScriptCall& call)
{
    SelectionRecord record;
    canvas* const document = current_document();
    if (!get_selection(*call.session, last_of_row(call), record))
        return false;
    rect_mapping_map_frisket_list(playback_mapping(call), record.paths);
    DocumentChange change(*document);
    if (record.undo)
        prepare_undo_selection(document, playback_name);
    document->feather = std::clamp(record.feather, 0, largest_feather);
    document->feathered = document->feather > 0;
    forget_selection(document);
    frisket_list_copy(document->friskets, record.paths);
    frisket_list_set_flag(document->friskets, frisket_flag::active | frisket_flag::picked, true);
    frisket_list_set_flag(document->friskets, frisket_flag::doomed, false);
    show_path_selection(document);
    document->op_rect = document->mask_bounds;
    document->selection_is_rect = record.is_rectangle && document->selection_active;
    change.IsDrawn();
    change.Finish();
    record_current_frisket_selection(*document, record.undo);
    return true;
}

bool print_selection(const ScriptCall& call)
{
    SelectionRecord record;
    if (!get_selection(*call.session, call.header, record))
        return false;
    char line[200];
    std::snprintf(line, sizeof line, "frisket_selection%s%s top %d left %d bottom %d right %d count %d feather %7.2f",
                  record.undo ? " create_undo" : "", record.is_rectangle ? " rectangle" : "", record.area.top,
                  record.area.left, record.area.bottom, record.area.right, list_count(&record.paths),
                  record.feather / 65536.0);
    script_print_line(line);
    print_paths(record.paths);
    return true;
}

bool selection_command(const ScriptCall& call)
{
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("frisket_selection", selection_command);
        register_script_opcode(selection_opcode, selection_command, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        return parse_selection(call);
    case ScriptMode::PrintText:
        return print_selection(call);
    case ScriptMode::PlayBack:
        return play_selection(call);
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

// --- Which are picked, by their places in the selection

constexpr TextScriptCommand picked_record = {"picked_paths", 356};

std::vector<frisket*> paths_and_groups(const ListLink& friskets)
{
    std::vector<frisket*> all;
    for (frisket& path : list_members<frisket>(friskets)) {
        all.push_back(&path);
        if (path.group)
            std::ranges::copy(paths_and_groups(path.children), std::back_inserter(all));
    }
    return all;
}

bool picked_command(const ScriptCall& call)
{
    return run_text_script_command(call, picked_record, picked_command, [](const std::string& told, bool) {
        const canvas* const document = current_document();
        const std::vector<frisket*> all = document ? paths_and_groups(document->friskets) : std::vector<frisket*>();
        for (size_t i = 0; i < std::min(all.size(), told.size()); ++i)
            all[i]->flags =
                told[i] == '1' ? all[i]->flags | frisket_flag::picked : all[i]->flags & uint16_t(~frisket_flag::picked);
        return true;
    });
}

// --- Deleting paths

constexpr BareScriptCommand clear_record = {"clear_friskets", clear_opcode,
                                            ScriptNeeds::Picture | ScriptNeeds::ShapedSelection};

void clear_friskets()
{
    canvas* const document = current_document();
    if (!document->selection_is_mask)
        return delete_picked_friskets(document);
    DocumentChange change(*document);
    prepare_undo_selection(document, int16_t(clear_opcode));
    clear_document_selection(document);
    rebuild_selection_from_friskets(document);
    change.IsDrawn();
    change.Finish();
    record_script_opcode(clear_opcode);
}

bool clear_command(const ScriptCall& call)
{
    return run_bare_script_command(call, clear_record, clear_command, clear_friskets);
}

const ScriptCommands commands = {increment_command, selection_command, picked_command, clear_command};

} // namespace

void record_frisket_increment(const frisket& path, SelectionMode mode, bool undo)
{
    if (!is_script_recording())
        return;
    frisket_list one;
    list_append(&one, frisket_clone(path));
    const std::vector<uint32_t> block = build_frisket_block(one, 0);
    record_script_header(
        {increment_opcode, undo ? with_undo : uint16_t(0), int32_t(block.size() * 4) + IncrementRecord::length});
    record_script_short(int16_t(mode));
    record_script_short(selection_edges_are_smooth());
    record_block(block);
}

void record_picked_paths(const canvas& document)
{
    std::string told;
    for (const frisket* const path : paths_and_groups(document.friskets))
        told += path->flags & frisket_flag::picked ? '1' : '0';
    if (!told.empty())
        record_script_long_text(picked_record, told, false);
}

void record_current_frisket_selection(const canvas& document, bool undo)
{
    if (!is_script_recording())
        return;
    const std::vector<uint32_t> block =
        build_frisket_block(document.friskets, frisket_flag::active | frisket_flag::picked);
    record_script_header({selection_opcode, SelectionRecord::Flags(undo, document.selection_is_rect),
                          int32_t(block.size() * 4) + SelectionRecord::length});
    const Rect& area = document.mask_bounds;
    for (const int16_t side : {area.top, area.left, area.bottom, area.right})
        record_script_short(side);
    record_script_long(document.feathered ? document.feather : 0);
    record_block(block);
}
