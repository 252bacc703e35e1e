#include "tavolin/scripts/string_commands.h"

#include "tavolin/scripts/script_text.h"

namespace
{

constexpr int32_t longest_text = 100000000, size_and_header = 12;

bool parse(const ScriptCall& call, const TextScriptCommand& command)
{
    const bool option = command.option && call.text->MatchKeyword(command.option);
    int32_t size = 0;
    std::string text;
    if (!call.text->ReadLong("size", size, 0, longest_text) || !parse_script_pieces(*call.text, size, text))
        return false;
    session_put_header(*call.session, {command.opcode, option, size_and_header + size + size % 2});
    session_put_long(*call.session, size);
    session_put_bytes(*call.session, text.data(), size, ScriptValueType::Bytes);
    if (size % 2)
        session_put_bytes(*call.session, "", 1, ScriptValueType::Bytes);
    return true;
}

bool read(const ScriptCall& call, std::string& text)
{
    int32_t size = 0;
    if (!session_get_long(*call.session, size) || size < 0 || size > call.header.length - size_and_header)
        return false;
    text.resize(size_t(size));
    const int32_t rest = call.header.length - size_and_header - size;
    return (size == 0 || session_get_bytes(*call.session, text.data(), size, ScriptValueType::Bytes)) &&
           (rest == 0 || session_get_bytes(*call.session, nullptr, rest, ScriptValueType::Bytes));
}

} // namespace

bool run_name_script_command(const ScriptCall& call, const NameScriptCommand& command, ScriptCommandProc proc,
                             const std::function<bool(const std::string& name)>& play_back)
{
    std::string name;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword(command.keyword, proc);
        register_script_opcode(command.opcode, proc, command.needs);
        return true;
    case ScriptMode::ParseText:
        if (!call.text->ReadName(name) || !call.text->ExpectEnd())
            return false;
        session_put_pstring(*call.session, command.opcode, name);
        return true;
    case ScriptMode::PrintText:
        return session_get_text(*call.session, name) && script_print_name(command.keyword, name);
    case ScriptMode::PlayBack:
        return session_get_text(*call.session, name) && play_back(name);
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

void print_script_pieces(const std::string& text)
{
    constexpr size_t piece_length = 64;
    for (size_t at = 0; at < text.size(); at += piece_length)
        script_print_line("  string_data  " + text.substr(at, piece_length));
}

bool parse_script_pieces(ScriptTextCursor& text, int32_t size, std::string& pieces)
{
    if (!text.ExpectEnd())
        return false;
    while (int32_t(pieces.size()) < size) {
        std::string piece;
        if (!text.NextLineExpecting("string_data"))
            return false;
        if (!text.ScanCharacters(piece, size_t(size) - pieces.size()))
            return text.Fail(ScriptTextError::TextMissing);
        pieces += piece;
    }
    return text.ExpectEnd();
}

bool run_text_script_command(const ScriptCall& call, const TextScriptCommand& command, ScriptCommandProc proc,
                             const TextPlayback& play_back)
{
    std::string text;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword(command.keyword, proc);
        register_script_opcode(command.opcode, proc, ScriptNeeds::Picture);
        return true;
    case ScriptMode::ParseText:
        return parse(call, command);
    case ScriptMode::PrintText:
        if (!read(call, text))
            return false;
        script_print_line(std::string(command.keyword) +
                          (command.option && call.header.word2 & 1 ? std::string(" ") + command.option : "") +
                          " size " + std::to_string(text.size()));
        print_script_pieces(text);
        return true;
    case ScriptMode::PlayBack:
        return read(call, text) && play_back(text, call.header.word2 & 1);
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

void record_script_long_text(const TextScriptCommand& command, const std::string& text, bool option)
{
    const int32_t size = int32_t(text.size());
    record_script_header({command.opcode, option, size_and_header + size + size % 2});
    record_script_long(size);
    record_script_bytes(text.data(), size, ScriptValueType::Bytes);
    if (size % 2)
        record_script_bytes("", 1, ScriptValueType::Bytes);
}
