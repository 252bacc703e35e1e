#include "tavolin/materials/library_item_script.h"

#include "tavolin/scripts/hex_data.h"
#include "tavolin/scripts/script_text.h"

#include <algorithm>

namespace
{

ScriptRecordHeader header_of(const LibraryItemCommand& command, const LibraryItemNames& names)
{
    return {command.opcode, 0, 8 + pstring_size(names.library) + pstring_size(names.item)};
}

struct BodyRecord {
    LibraryItemNames names;
    std::vector<uint8_t> bytes;

    int32_t NamesSize() const { return pstring_size(names.library) + pstring_size(names.item); }
    ScriptRecordHeader Header(uint16_t opcode) const { return {opcode, 0, NamesSize() + int32_t(bytes.size()) + 10}; }

    bool Read(ScriptSession& session, const ScriptRecordHeader& header)
    {
        int16_t names_size = 0;
        if (!session_get_short(session, names_size) || !session_get_text(session, names.library) ||
            !session_get_text(session, names.item))
            return false;
        const int32_t size = header.length - NamesSize() - 10;
        if (names_size != NamesSize() || size < 0 || size > largest)
            return false;
        bytes.resize(size_t(size));
        for (int32_t at = 0; at < size; at += piece)
            if (!session_get_bytes(session, &bytes[size_t(at)], std::min(piece, size - at), ScriptValueType::Bytes))
                return false;
        return true;
    }

    void Write(ScriptSession& session, uint16_t opcode)
    {
        session_put_header(session, Header(opcode));
        session_put_short(session, int16_t(NamesSize()));
        session_put_text(session, names.library);
        session_put_text(session, names.item);
        const int32_t size = int32_t(bytes.size());
        for (int32_t at = 0; at < size; at += piece)
            session_put_bytes(session, &bytes[size_t(at)], std::min(piece, size - at), ScriptValueType::Bytes);
    }

    static constexpr int32_t largest = 1000000, piece = 32000;
};

bool parse_body(const ScriptCall& call, uint16_t opcode, BodyRecord& record)
{
    ScriptTextCursor& text = *call.text;
    int32_t size = 0;
    if (!text.ReadName(record.names.library) || !text.ReadName(record.names.item) ||
        !text.ReadLong("size", size, 0, BodyRecord::largest) || !text.ExpectEnd())
        return false;
    if (!script_read_hex_data(text, size_t(size), record.bytes))
        return false;
    record.Write(*call.session, opcode);
    return true;
}

bool print_body(const char* keyword, const BodyRecord& record)
{
    script_print_line(std::string(keyword) + " \"" + record.names.library + "\" \"" + record.names.item + "\" size " +
                      std::to_string(record.bytes.size()));
    script_print_hex_data(record.bytes);
    return true;
}

} // namespace

bool run_library_item_command(const ScriptCall& call, const LibraryItemCommand& command, ScriptCommandProc proc,
                              const std::function<bool(const LibraryItemNames& names)>& play_back)
{
    LibraryItemNames names;
    const auto read = [&] {
        return session_get_text(*call.session, names.library) && session_get_text(*call.session, names.item);
    };
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword(command.keyword, proc);
        register_script_opcode(command.opcode, proc, ScriptNeeds::Nothing);
        return true;
    case ScriptMode::ParseText:
        if (!call.text->ReadName(names.library) || !call.text->ReadName(names.item) || !call.text->ExpectEnd())
            return false;
        session_put_library_item(*call.session, command, names);
        return true;
    case ScriptMode::PrintText:
        return read() &&
               script_print_line(std::string(command.keyword) + " \"" + names.library + "\" \"" + names.item + "\"");
    case ScriptMode::PlayBack:
        return read() && play_back(names);
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

void record_library_item(const LibraryItemCommand& command, const LibraryItemNames& names)
{
    if (!is_script_recording())
        return;
    record_script_header(header_of(command, names));
    record_script_text(names.library);
    record_script_text(names.item);
}

void session_put_library_item(ScriptSession& session, const LibraryItemCommand& command, const LibraryItemNames& names)
{
    session_put_header(session, header_of(command, names));
    session_put_text(session, names.library);
    session_put_text(session, names.item);
}

bool run_library_body_command(const ScriptCall& call, const LibraryItemCommand& command, ScriptCommandProc proc,
                              const PlayLibraryBody& play_back)
{
    BodyRecord record;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword(command.keyword, proc);
        register_script_opcode(command.opcode, proc, ScriptNeeds::Nothing);
        return true;
    case ScriptMode::ParseText:
        return parse_body(call, command.opcode, record);
    case ScriptMode::PrintText:
        return record.Read(*call.session, call.header) && print_body(command.keyword, record);
    case ScriptMode::PlayBack:
        return record.Read(*call.session, call.header) && play_back(record.names, record.bytes);
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

void record_library_body(const LibraryItemCommand& command, const LibraryItemNames& names,
                         const std::vector<uint8_t>& body)
{
    if (!is_script_recording() || body.size() > size_t(BodyRecord::largest))
        return;
    const BodyRecord record = {names, body};
    record_script_header(record.Header(command.opcode));
    record_script_short(int16_t(record.NamesSize()));
    record_script_text(names.library);
    record_script_text(names.item);
    for (size_t at = 0; at < body.size(); at += BodyRecord::piece)
        record_script_bytes(&body[at], int32_t(std::min(size_t(BodyRecord::piece), body.size() - at)),
                            ScriptValueType::Bytes);
}
