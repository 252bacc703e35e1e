#include "tavolin/scripts/body_commands.h"

#include "tavolin/scripts/carried_files.h"
#include "tavolin/scripts/hex_data.h"
#include "tavolin/scripts/script_storage.h"
#include "tavolin/scripts/script_text.h"

#include <algorithm>

namespace
{

constexpr int32_t fixed_size = 10; // the header, and the size of the names
constexpr int32_t piece = 32000;

int32_t names_size(const ScriptBody& body)
{
    int32_t size = 0;
    for (const std::string& name : body.names)
        size += pstring_size(name);
    return size;
}

void write(ScriptSession& session, const BodyScriptCommand& command, ScriptBody body)
{
    body.bytes.resize(body.bytes.size() + body.bytes.size() % 2);
    const int32_t names = names_size(body), size = int32_t(body.bytes.size());
    session_put_header(session, {command.opcode, 0, fixed_size + names + size});
    session_put_short(session, int16_t(names));
    for (const std::string& name : body.names)
        session_put_text(session, name);
    session_put_bytes(session, body.bytes.data(), size, ScriptValueType::Bytes);
}

bool read(const ScriptCall& call, size_t name_count, ScriptBody& body)
{
    int16_t names = 0;
    if (!session_get_short(*call.session, names))
        return false;
    for (size_t i = 0; i < name_count; ++i) {
        std::string name;
        if (!session_get_text(*call.session, name))
            return false;
        body.names.push_back(name);
    }
    const int32_t size = call.header.length - names_size(body) - fixed_size;
    if (names != names_size(body) || size < 0 || size > ScriptBody::largest)
        return false;
    body.bytes.resize(size_t(size));
    for (int32_t at = 0; at < size; at += piece)
        if (!session_get_bytes(*call.session, &body.bytes[size_t(at)], std::min(piece, size - at),
                               ScriptValueType::Bytes))
            return false;
    return true;
}

// Pictures are made of words, which texts tell with their low byte first.
void turn_words(const BodyScriptCommand& command, std::vector<uint8_t>& bytes)
{
    constexpr uint16_t pattern = 167, nozzle = 169, image = 170;
    if (command.opcode != pattern && command.opcode != nozzle && command.opcode != image)
        return;
    for (size_t at = 0; at + 4 <= bytes.size(); at += 4)
        std::reverse(&bytes[at], &bytes[at] + 4);
}

bool parse(const ScriptCall& call, const BodyScriptCommand& command)
{
    ScriptTextCursor& text = *call.text;
    ScriptBody body;
    body.names.resize(command.name_count);
    int32_t size = 0;
    if (!std::ranges::all_of(body.names, [&](std::string& name) { return text.ReadName(name); }) ||
        !text.ReadLong("size", size, 0, ScriptBody::largest) || !text.ExpectEnd())
        return false;
    if (!script_read_hex_data(text, size_t(size), body.bytes))
        return false;
    turn_words(command, body.bytes);
    write(*call.session, command, std::move(body));
    return true;
}

bool print(const BodyScriptCommand& command, ScriptBody& body)
{
    turn_words(command, body.bytes);
    std::string line = command.keyword;
    for (const std::string& name : body.names)
        line += ' ' + script_quoted(name);
    script_print_line(line + " size " + std::to_string(body.bytes.size()));
    script_print_hex_data(body.bytes);
    return true;
}

void put(ScriptSession& session, const BytesScriptCommand& command, std::span<const uint8_t> bytes)
{
    const bool is_odd = bytes.size() % 2;
    session_put_header(session, {control_short_opcode, command.control, 8 + int32_t(bytes.size()) + is_odd});
    session_put_bytes(session, bytes.data(), int32_t(bytes.size()), ScriptValueType::Bytes);
    if (is_odd)
        session_put_bytes(session, "", 1, ScriptValueType::Bytes);
}

} // namespace

bool run_body_script_command(const ScriptCall& call, const BodyScriptCommand& command, ScriptCommandProc proc,
                             const BodyPlayback& play_back)
{
    ScriptBody body;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword(command.keyword, proc);
        register_script_opcode(command.opcode, proc, command.needs);
        return true;
    case ScriptMode::ParseText:
        return parse(call, command);
    case ScriptMode::PrintText:
        return read(call, command.name_count, body) && print(command, body);
    case ScriptMode::PlayBack:
        return read(call, command.name_count, body) && play_back(body);
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

void record_script_body(const BodyScriptCommand& command, const ScriptBody& body)
{
    record_with([&](ScriptSession& session) { session_put_body(session, command, body); });
}

void session_put_body(ScriptSession& session, const BodyScriptCommand& command, const ScriptBody& body)
{
    if (body.bytes.size() <= size_t(ScriptBody::largest))
        write(session, command, body);
}

bool run_bytes_script_command(const ScriptCall& call, const BytesScriptCommand& command, ScriptCommandProc proc,
                              const std::function<void(std::span<const uint8_t> bytes)>& play_back)
{
    std::vector<uint8_t> bytes;
    int32_t size = 0;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword(command.keyword, proc);
        register_script_control(command.control, proc, false);
        return true;
    case ScriptMode::ParseText:
        if (!call.text->ReadLong("size", size, 0, command.most) || !call.text->ExpectEnd() ||
            !script_read_hex_data(*call.text, size_t(size), bytes))
            return false;
        put(*call.session, command, bytes);
        return true;
    case ScriptMode::PrintText:
        if (!session_get_payload(*call.session, call.header, bytes, command.most))
            return false;
        script_print_line(command.keyword + (" size " + std::to_string(bytes.size())));
        script_print_hex_data(bytes);
        return true;
    case ScriptMode::PlayBack:
        if (session_get_payload(*call.session, call.header, bytes, command.most))
            play_back(bytes);
        return true; // without damaged ones it goes on
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

void tell_script_bytes(const BytesScriptCommand& command, std::span<const uint8_t> bytes)
{
    record_with([&](ScriptSession& session) {
        if (lacks_bytes(session, command.keyword, mark_of_bytes(bytes)))
            put(session, command, bytes);
    });
}

void forget_told_bytes(const BytesScriptCommand& command)
{
    record_with([&](ScriptSession& session) { session.storage->carried_items.erase(command.keyword); });
}
