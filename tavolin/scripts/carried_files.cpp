#include "tavolin/scripts/carried_files.h"

#include "nxcore/strings/characters.h"
#include "tavolin/scripts/hex_data.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_storage.h"
#include "tavolin/scripts/script_text.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <fstream>
#include <map>
#include <optional>
#include <utility>

namespace
{

constexpr int32_t part_size = 1 << 20, largest_file = 1 << 28;
constexpr int64_t most_in_kept_sessions = 1 << 27;       // they are made every day, whether anybody wants them or not
constexpr int64_t most_in_recordings = int64_t(1) << 31; // libraries count the bytes of a script in 32 bits

// --- The record: a part of a file

struct FilePart {
    std::string name;
    int32_t at = 0, size = 0;        // of the part, and of the whole
    std::vector<uint8_t> bytes = {}; // that were read
};

void put_part(ScriptSession& session, const FilePart& part, std::span<const uint8_t> bytes)
{
    const bool is_odd = bytes.size() % 2;
    const auto room = int32_t(bytes.size() + is_odd);
    session_put_header(session, {control_short_opcode, carried_file_control, 16 + pstring_size(part.name) + room});
    session_put_text(session, part.name);
    session_put_long(session, part.at);
    session_put_long(session, part.size);
    session_put_bytes(session, bytes.data(), int32_t(bytes.size()), ScriptValueType::Bytes);
    if (is_odd)
        session_put_bytes(session, "", 1, ScriptValueType::Bytes);
}

bool get_part(const ScriptCall& call, FilePart& part)
{
    ScriptSession& session = *call.session;
    if (!session_get_text(session, part.name) || !session_get_long(session, part.at) ||
        !session_get_long(session, part.size))
        return false;
    const int32_t stored = call.header.length - 16 - pstring_size(part.name);
    if (part.size == 0 && part.at == 0 && stored == 0)
        return true; // it doesn't come any more
    if (part.at < 0 || part.size > largest_file || part.size <= part.at || stored <= 0 || stored > part_size)
        return false;
    part.bytes.resize(size_t(stored));
    const bool read = session_get_bytes(session, part.bytes.data(), stored, ScriptValueType::Bytes);
    part.bytes.resize(size_t(std::min(stored, part.size - part.at)));
    return read;
}

bool parse_part(const ScriptCall& call)
{
    ScriptTextCursor& text = *call.text;
    FilePart part;
    int32_t count = 0;
    if (!text.ReadName(part.name) || !text.ReadLong("whole", part.size, 0, largest_file) ||
        !text.ReadLong("at", part.at, 0, largest_file) || !text.ReadLong("size", count, 0, part_size) ||
        !text.ExpectEnd() || !script_read_hex_data(text, size_t(count), part.bytes))
        return false;
    put_part(*call.session, part, part.bytes);
    return true;
}

bool print_part(const FilePart& part)
{
    script_print_line("carried_file " + script_quoted(part.name) + " whole " + std::to_string(part.size) + " at " +
                      std::to_string(part.at) + " size " + std::to_string(part.bytes.size()));
    script_print_hex_data(part.bytes);
    return true;
}

// --- What the scripts that play have brought

struct BroughtFile {
    int32_t size = 0;
    std::shared_ptr<std::string> bytes;
};

std::map<std::string, BroughtFile>& brought_files()
{
    static std::map<std::string, BroughtFile> all;
    return all;
}

const PlaybackWatcher watcher([](PlaybackMode) { brought_files().clear(); }, [](bool) { brought_files().clear(); });

void take_part(const FilePart& part)
{
    if (part.size == 0) {
        brought_files().erase(part.name);
        return;
    }
    BroughtFile& file = brought_files()[part.name];
    if (part.at == 0)
        file = {part.size, std::make_shared<std::string>()};
    if (file.bytes && file.size == part.size && file.bytes->size() == size_t(part.at))
        file.bytes->append(part.bytes.begin(), part.bytes.end());
}

bool file_command(const ScriptCall& call)
{
    FilePart part;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword("carried_file", file_command);
        register_script_control(carried_file_control, file_command, false);
        return true;
    case ScriptMode::ParseText:
        return parse_part(call);
    case ScriptMode::PrintText:
        return get_part(call, part) && print_part(part);
    case ScriptMode::PlayBack:
        if (get_part(call, part))
            take_part(part);
        return true; // without a damaged one it goes on
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}

const ScriptCommands commands = {file_command};

std::span<const uint8_t> as_bytes(const std::string& text)
{
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

} // namespace

std::optional<std::string> bytes_to_carry(const std::string& path)
{
    if (const std::shared_ptr<const std::string> brought = brought_file(path))
        return *brought;
    std::ifstream file(path, std::ios::binary | std::ios::ate);
    const int64_t size = file ? int64_t(file.tellg()) : 0;
    if (size <= 0 || size > largest_file)
        return {};
    std::string bytes(size_t(size), '\0');
    file.seekg(0);
    return file.read(bytes.data(), size) ? std::optional(std::move(bytes)) : std::nullopt;
}

bool has_room_for(ScriptSession& session, int64_t size)
{
    const ScriptStorage& storage = *session.storage;
    const int64_t most = session.save_without_name ? most_in_kept_sessions : most_in_recordings;
    return size <= largest_file && storage.carried_size + size <= most && size < storage.Room() / 2;
}

bool brings_what_it_uses(const ScriptSession& session)
{
    return session.content == ScriptContent::Script && !session.save_without_name && !is_kept_state(session);
}

bool is_kept_state(const ScriptSession& session)
{
    return session.kind == ScriptStorageKind::Memory && !session.live;
}

uint32_t mark_of_bytes(std::span<const uint8_t> bytes)
{
    constexpr uint64_t spread = 0x9E3779B97F4A7C15;
    uint64_t mark = bytes.size();
    for (size_t at = 0; at < bytes.size(); at += sizeof mark) {
        uint64_t word = 0;
        std::memcpy(&word, &bytes[at], std::min(sizeof word, bytes.size() - at));
        mark = (mark ^ word) * spread;
        mark ^= mark >> 32;
    }
    return uint32_t(mark);
}

bool lacks_bytes(ScriptSession& session, const std::string& key, uint32_t mark)
{
    const auto [item, is_new] = session.storage->carried_items.emplace(key, mark);
    return std::exchange(item->second, mark) != mark || is_new;
}

bool carry_bytes(ScriptSession& session, const std::string& name, const std::string& packed)
{
    const std::span<const uint8_t> bytes = as_bytes(packed);
    const auto size = int64_t(bytes.size());
    const std::string key = "carried_file/" + name;
    const bool has_older = session.storage->carried_items.contains(key);
    if (size == 0)
        return false;
    if (!lacks_bytes(session, key, mark_of_bytes(bytes)))
        return true;
    if (!has_room_for(session, size)) {
        session.storage->carried_items.erase(key);
        if (has_older) // which is another picture
            put_part(session, {name}, {});
        return false;
    }
    session.storage->carried_size += size;
    for (size_t at = 0; at < bytes.size(); at += part_size) {
        const size_t count = std::min(bytes.size() - at, size_t(part_size));
        put_part(session, {name, int32_t(at), int32_t(size)}, bytes.subspan(at, count));
    }
    return true;
}

void carry_file(const std::string& path)
{
    std::optional<std::string> bytes;
    bool is_read = false; // only where it is needed
    record_with([&](ScriptSession& session) {
        if (!brings_what_it_uses(session))
            return;
        if (!std::exchange(is_read, true))
            bytes = bytes_to_carry(path);
        if (bytes)
            carry_bytes(session, path, *bytes);
    });
}

std::string name_of_bytes(const std::string& kind, std::span<const uint8_t> bytes)
{
    char digits[9];
    std::snprintf(digits, sizeof digits, "%08X", mark_of_bytes(bytes));
    return kind + ' ' + digits;
}

std::string name_of_bytes(const std::string& kind, const std::string& bytes)
{
    return name_of_bytes(kind, as_bytes(bytes));
}

std::shared_ptr<const std::string> brought_file(const std::string& name)
{
    const auto found = brought_files().find(std::string(cut_to_bytes(name, 255))); // as records tell it
    const bool is_whole = found != brought_files().end() && found->second.bytes &&
                          found->second.bytes->size() == size_t(found->second.size);
    return is_whole ? found->second.bytes : nullptr;
}

void put_brought(ScriptSession& session, const BroughtCommand& command, const std::string& name, bool flag)
{
    session_put_header(session, {control_short_opcode, command.control, 10 + pstring_size(name)});
    session_put_short(session, flag);
    session_put_text(session, name);
}

bool run_brought_command(const ScriptCall& call, const BroughtCommand& command, ScriptCommandProc proc,
                         const std::function<bool(const std::string& name, bool flag)>& play_back)
{
    std::string name;
    int16_t flag = 0;
    const auto read = [&] { return session_get_short(*call.session, flag) && session_get_text(*call.session, name); };
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword(command.keyword, proc);
        register_script_control(command.control, proc, false);
        return true;
    case ScriptMode::ParseText:
        if (!call.text->ReadName(name) || (command.flag && !call.text->ReadShort(command.flag, flag, 0, 1)) ||
            !call.text->ExpectEnd())
            return false;
        put_brought(*call.session, command, name, flag);
        return true;
    case ScriptMode::PrintText:
        return read() && script_print_line(command.keyword + (' ' + script_quoted(name)) +
                                           (command.flag ? ' ' + (command.flag + (' ' + std::to_string(flag))) : ""));
    case ScriptMode::PlayBack:
        return read() && play_back(name, flag);
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}
