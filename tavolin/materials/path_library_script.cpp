#include "tavolin/materials/path_library_script.h"

#include "tavolin/document/canvas.h"
#include "tavolin/materials/carried_items.h"
#include "tavolin/materials/library_item_script.h"
#include "tavolin/materials/path_library.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/scripts/string_commands.h"
#include "tavolin/upcalls/library_kinds.h"

#include <cstdio>

namespace
{

constexpr uint16_t place_opcode = 233, library_opcode = 238;

// --- place_path "NAME" x X y Y

struct PlaceRecord {
    std::string name;
    TNxPoint offset;

    ScriptRecordHeader Header() const { return {place_opcode, 0, 16 + pstring_size(name)}; }
    bool Read(ScriptSession& session)
    {
        return session_get_long(session, offset.x) && session_get_long(session, offset.y) &&
               session_get_text(session, name);
    }
};

constexpr LibraryItemCommand placing_path = {"place_path", place_opcode};

bool play_place(PlaceRecord record, const RectMapping& mapping)
{
    record.name = name_in_library(placing_path, {{}, record.name});
    canvas* const document = current_document();
    if (!document)
        return false;
    if (place_library_path(document, record.name, record.offset, mapping))
        return true;
    if (!confirm_missing_library_item(LibraryKind::Selections, record.name))
        return false;
    if (!last_library_path().empty())
        place_library_path(document, std::string(last_library_path()), record.offset, mapping);
    return true;
}

bool place_command(const ScriptCall& call)
{
    PlaceRecord record;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("place_path", place_command);
        register_script_opcode(place_opcode, place_command, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        if (!call.text->ReadName(record.name) || !call.text->ReadFixed("x", record.offset.x) ||
            !call.text->ReadFixed("y", record.offset.y) || !call.text->ExpectEnd())
            return false;
        session_put_header(*call.session, record.Header());
        session_put_long(*call.session, record.offset.x);
        session_put_long(*call.session, record.offset.y);
        session_put_text(*call.session, record.name);
        return true;
    case ScriptMode::PrintText: {
        if (!record.Read(*call.session))
            return false;
        char place[80];
        std::snprintf(place, sizeof place, " x %8.3f y %8.3f", record.offset.x / 65536.0, record.offset.y / 65536.0);
        return script_print_line("place_path " + script_quoted(record.name) + place);
    }
    case ScriptMode::PlayBack:
        return record.Read(*call.session) && play_place(record, playback_mapping(call));
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

// --- A path that the library may lack

constexpr LibraryItemCommand path_body = {"path_body", 236};

ItemBody path_in_library(const std::string& name)
{
    ItemBody bytes;
    for (const uint32_t word : library_path_record(name))
        for (const int shift : {24, 16, 8, 0})
            bytes.push_back(uint8_t(word >> shift));
    return bytes;
}

bool add_path(const std::string& name, const ItemBody& bytes)
{
    std::vector<uint32_t> words;
    for (size_t i = 0; i + 4 <= bytes.size(); i += 4)
        words.push_back(uint32_t(bytes[i]) << 24 | uint32_t(bytes[i + 1]) << 16 | uint32_t(bytes[i + 2]) << 8 |
                        bytes[i + 3]);
    return add_library_path(name, words);
}

bool play_body(const LibraryItemNames& names, const ItemBody& bytes)
{
    return take_brought_item({placing_path, {{}, names.item}, bytes},
                             {path_in_library, [&bytes](const std::string& name) { return add_path(name, bytes); }});
}

bool body_command(const ScriptCall& call)
{
    return run_library_body_command(call, path_body, body_command, play_body);
}

// --- path_library_change "LIBRARY": another file beside the open one

bool play_library(const std::string& name)
{
    if (name != path_library_name() && use_path_library(name))
        record_path_library_change();
    return true;
}

bool library_command(const ScriptCall& call)
{
    return run_name_script_command(call, {"path_library_change", library_opcode}, library_command, play_library);
}

const ScriptCommands commands = {place_command, body_command, library_command};

} // namespace

void record_place_path(const std::string& name, TNxPoint offset)
{
    if (!is_script_recording())
        return;
    record_script_header(PlaceRecord{name, offset}.Header());
    record_script_long(offset.x);
    record_script_long(offset.y);
    record_script_text(name);
}

void record_path_body(const std::string& name)
{
    if (!is_script_recording())
        return;
    record_library_body(path_body, {path_library_name(), name}, path_in_library(name));
}

void record_path_library_change()
{
    const std::string name = path_library_name();
    if (name.empty() || !is_script_recording())
        return;
    record_script_header({library_opcode, 0, 8 + pstring_size(name)});
    record_script_text(name);
}
