#include "tavolin/scripts/script_commands.h"

#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/scripts/held_records.h"

#include <algorithm>
#include <vector>

namespace
{

constexpr size_t most_keywords = 600;
constexpr uint16_t control_count = 256; // more than there are

enum RegistryMessage : int16_t {
    kTooManyKeywords = 458,
    kKeywordTaken = 459,
    kBadOpcode = 460,
    kOpcodeTaken = 461,
    kBadControl = 462,
    kControlTaken = 463,
};

struct OpcodeRange {
    uint16_t first, last;
};
constexpr OpcodeRange retired_opcodes[] = {
    {64, 64},   {82, 85},   {131, 131}, {137, 138}, {147, 147}, {151, 152}, {155, 155}, {180, 182},
    {186, 186}, {190, 190}, {211, 212}, {215, 216}, {231, 232}, {234, 235}, {239, 252}, {262, 262},
    {264, 264}, {280, 281}, {283, 283}, {300, 300}, {340, 342}, {344, 345},
};
constexpr uint16_t reserved_controls[] = {5, 6, 40};

struct Registry {
    std::array<ScriptOpcode, script_opcode_count> opcodes;
    std::array<ScriptControl, control_count> controls;
    std::vector<ScriptKeyword> keywords;
    std::unordered_map<std::string, size_t> keyword_index; // the last of equal keywords

    Registry();
};

Registry::Registry()
{
    opcodes[control_long_opcode].needs = opcodes[control_short_opcode].needs = ScriptNeeds::Reserved;
    for (const OpcodeRange& range : retired_opcodes) {
        for (uint16_t opcode = range.first; opcode <= range.last; ++opcode)
            opcodes[opcode].needs = ScriptNeeds::Reserved;
    }
    for (const uint16_t control : reserved_controls)
        controls[control].reserved = true;
}

Registry& registry()
{
    static Registry registry;
    return registry;
}

std::vector<ScriptCommandProc>& command_procs()
{
    static std::vector<ScriptCommandProc> procs;
    return procs;
}

std::string name_of(ScriptCommandProc proc)
{
    const auto found = std::ranges::find(registry().keywords, proc, &ScriptKeyword::proc);
    return found == registry().keywords.end() ? "?" : found->text;
}

// Two commands that cannot both be registered, or one alone, and what they share.
void complain(RegistryMessage message, const std::string& about)
{
    constexpr int16_t messages = 1;
    uint8_t text[256];
    string_to_pstring(indexed_text(messages, message) + ' ' + about, text);
    alert_ind_string(messages, message, text);
}

void complain(RegistryMessage message, uint16_t number, ScriptCommandProc proc, ScriptCommandProc owner = nullptr)
{
    complain(message, std::to_string(number) + ": " + name_of(proc) + (owner ? ", " + name_of(owner) : std::string()));
}

void add_keyword(const char* keyword, ScriptCommandProc proc, bool mark)
{
    Registry& all = registry();
    if (all.keywords.size() >= most_keywords) {
        complain(kTooManyKeywords, keyword);
        return;
    }
    all.keyword_index[keyword] = all.keywords.size();
    all.keywords.push_back({proc, keyword, mark});
}

bool recording_suppressed = false;
ScriptSession* only_session = nullptr; // null: all live ones

template <class Write>
void for_live_sessions(Write&& write)
{
    if (recording_suppressed)
        return;
    if (only_session)
        return write(*only_session);
    for (ScriptSession* session : writing_sessions()) {
        if (session->recording && session->live)
            write(*session);
    }
}

std::vector<void (*)()>& holders()
{
    static std::vector<void (*)()> all;
    return all;
}

} // namespace

void write_before_script_records(void (*write)())
{
    if (std::ranges::find(holders(), write) == holders().end())
        holders().push_back(write);
}

void write_held_records()
{
    if (!recording_suppressed && !only_session)
        for (void (*const write)() : holders())
            write();
}

ScriptCommands::ScriptCommands(std::initializer_list<ScriptCommandProc> procs)
{
    command_procs().insert(command_procs().end(), procs);
}

void register_script_keyword(const char* keyword, ScriptCommandProc proc)
{
    add_keyword(keyword, proc, false);
}

void register_script_keyword_unique(const char* keyword, ScriptCommandProc proc, bool mark)
{
    if (registry().keyword_index.contains(keyword) && registry().keywords.size() < most_keywords) {
        complain(kKeywordTaken, keyword);
        return;
    }
    add_keyword(keyword, proc, mark);
}

void register_script_opcode(uint16_t opcode, ScriptCommandProc proc, uint16_t needs)
{
    if (opcode >= script_opcode_count) {
        complain(kBadOpcode, opcode, proc);
        return;
    }
    ScriptOpcode& slot = registry().opcodes[opcode];
    if (slot.proc || slot.needs & ScriptNeeds::Reserved) {
        complain(kOpcodeTaken, opcode, proc, slot.proc);
        return;
    }
    slot.proc = proc;
    slot.needs = needs;
}

void set_script_opcode_flags(uint16_t opcode, uint16_t attributes)
{
    if (opcode >= script_opcode_count) {
        complain(kBadOpcode, std::to_string(opcode));
        return;
    }
    registry().opcodes[opcode].attributes |= attributes;
}

void register_script_control(uint16_t control, ScriptCommandProc proc, bool wide)
{
    if (control >= control_count) {
        complain(kBadControl, control, proc);
        return;
    }
    ScriptControl& slot = registry().controls[control];
    if (slot.proc || slot.reserved || slot.wide) {
        complain(kControlTaken, control, proc, slot.proc);
        return;
    }
    slot = {proc, wide, proc == nullptr};
}

bool session_init()
{
    registry() = Registry();
    restore_script_recording(false);
    for (const ScriptCommandProc proc : command_procs())
        proc(ScriptCall{});
    return true;
}

const ScriptOpcode& script_opcode(uint16_t opcode)
{
    static const ScriptOpcode none;
    return opcode < script_opcode_count ? registry().opcodes[opcode] : none;
}

const ScriptControl& script_control(uint16_t control)
{
    static const ScriptControl none;
    return control < control_count ? registry().controls[control] : none;
}

const ScriptKeyword* find_script_keyword(const std::string& text)
{
    const auto found = registry().keyword_index.find(text);
    return found == registry().keyword_index.end() ? nullptr : &registry().keywords[found->second];
}

std::string script_keyword_of(ScriptCommandProc proc, bool mark)
{
    const std::vector<ScriptKeyword>& all = registry().keywords;
    const auto marked =
        std::ranges::find_if(all, [=](const ScriptKeyword& one) { return one.proc == proc && one.mark == mark; });
    const auto found = marked != all.end() ? marked : std::ranges::find(all, proc, &ScriptKeyword::proc);
    return found == all.end() ? std::string() : found->text;
}

void record_script_bytes(const void* data, int32_t byte_count, ScriptValueType type)
{
    for_live_sessions([=](ScriptSession& session) { session_put_bytes(session, data, byte_count, type); });
}

void record_script_short(int16_t value)
{
    for_live_sessions([=](ScriptSession& session) { session_put_short(session, value); });
}

void record_script_long(int32_t value)
{
    for_live_sessions([=](ScriptSession& session) { session_put_long(session, value); });
}

void record_script_double(double value)
{
    for_live_sessions([=](ScriptSession& session) { session_put_double(session, value); });
}

void record_script_header(const ScriptRecordHeader& header)
{
    write_held_records();
    for_live_sessions([&](ScriptSession& session) { session_put_header(session, header); });
}

void record_script_opcode(uint16_t opcode)
{
    write_held_records();
    for_live_sessions([=](ScriptSession& session) { session_put_opcode(session, opcode); });
}

void record_script_opcode_word(uint16_t opcode, uint16_t word2)
{
    write_held_records();
    for_live_sessions([=](ScriptSession& session) { session_put_opcode_word(session, opcode, word2); });
}

void record_control_long(uint16_t control, int32_t value)
{
    write_held_records();
    for_live_sessions([=](ScriptSession& session) { session_put_control_long(session, control, value); });
}

void record_control_short(uint16_t control, int16_t value)
{
    write_held_records();
    for_live_sessions([=](ScriptSession& session) { session_put_control_short(session, control, value); });
}

void record_script_pstring(uint16_t opcode, const std::string& text)
{
    write_held_records();
    for_live_sessions([&](ScriptSession& session) { session_put_pstring(session, opcode, text); });
}

void record_script_cstring(uint16_t opcode, const std::string& text)
{
    write_held_records();
    for_live_sessions([&](ScriptSession& session) { session_put_cstring(session, opcode, text); });
}

void record_script_text(const std::string& text)
{
    for_live_sessions([&](ScriptSession& session) { session_put_text(session, text); });
}

void record_with(const std::function<void(ScriptSession& session)>& put)
{
    write_held_records();
    for_live_sessions(put);
}

bool is_script_recording()
{
    bool any = false;
    for_live_sessions([&](ScriptSession&) { any = true; });
    return any;
}

RecordInto::RecordInto(ScriptSession& session)
    : m_before(std::exchange(only_session, &session)), m_suppressed_before(std::exchange(recording_suppressed, false))
{
}

RecordInto::~RecordInto()
{
    only_session = m_before;
    recording_suppressed = m_suppressed_before;
}

bool suppress_script_recording()
{
    return std::exchange(recording_suppressed, true);
}

void restore_script_recording(bool suppressed)
{
    recording_suppressed = suppressed;
}
