#include "tavolin/scripts/script_items.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/scripts/script_values.h"
#include "tests/tavolin/scripts/script_texts.h"

#include <set>

// Every command of the program keeps its meaning as text: what is recorded, exported and imported again is the same
// record.

namespace
{

struct RegisteredCommand {
    ScriptRecordHeader header; // without a length
    ScriptCommandProc proc;
    std::string keyword;
};

std::string name_of(const ScriptRecordHeader& header, ScriptCommandProc proc, bool mark)
{
    const std::string keyword = script_keyword_of(proc, mark);
    return keyword.empty() ? "without a keyword: " + std::to_string(header.opcode) : keyword;
}

std::vector<RegisteredCommand> all_commands()
{
    std::vector<RegisteredCommand> commands;
    const auto add = [&](ScriptRecordHeader header, ScriptCommandProc proc, bool mark) {
        if (proc)
            commands.push_back({header, proc, name_of(header, proc, mark)});
    };
    for (uint16_t opcode = 0; opcode < script_opcode_count; ++opcode)
        for (const uint16_t mark : {0, 1})
            add({opcode, mark, 0}, script_opcode(opcode).proc, mark);
    for (uint16_t control = 0; control < 256; ++control)
        add({script_control(control).wide ? control_long_opcode : control_short_opcode, control, 0},
            script_control(control).proc, false);
    return commands;
}

// A record of that command and size, whose payload repeats a few bytes.
ScriptBytes record_of(ScriptRecordHeader header, size_t payload, std::span<const uint8_t> filling)
{
    header.length = int32_t(8 + payload);
    ScriptBytes record(8 + payload);
    encode_script_value(&header, sizeof header, ScriptValueType::Header, record);
    for (size_t i = 0; i < payload; ++i)
        record[8 + i] = filling[i % filling.size()];
    return record;
}

// Nothing when the command cannot read it, or does not read all of it.
std::string printed(const ScriptBytes& record)
{
    const std::unique_ptr<ScriptSession> script = read_script_bytes(record);
    std::string text;
    const ScriptTextSink before = exchange_script_text_sink([&](std::string_view part) { text += part; });
    ScriptRecordHeader header;
    const bool whole = session_get_header(*script, header) == ScriptRead::Done &&
                       print_script_record(*script, header) && session_tell(*script) == ScriptPosition(record.size());
    exchange_script_text_sink(before);
    return whole ? text : std::string();
}

ScriptBytes parsed(const std::string& text)
{
    return all_bytes_of(*script_of(text));
}

// Points of a stroke are text of several lines, and become records at the stroke's end.
bool belongs_to_a_stroke(const RegisteredCommand& command)
{
    return command.keyword.starts_with("pnt");
}

constexpr size_t longest_payload = 600;
constexpr uint8_t zeros[] = {0}, small_words[] = {0, 1}, small_longs[] = {0, 0, 0, 1}, ones[] = {0, 1, 0, 0};
constexpr uint8_t unruly_names[] = {3, '"', '\n', 'a'}; // that would end the text too early
// Items of libraries begin with the size of their names, of which these have two or three.
constexpr uint8_t two_names[longest_payload] = {0, 4}, three_names[longest_payload] = {0, 6};
constexpr std::span<const uint8_t> fillings[] = {zeros,        small_words, small_longs, ones,
                                                 unruly_names, two_names,   three_names};

} // namespace

TEST(ScriptRegistry, KeepsEveryCommandAsText)
{
    session_init();
    std::set<std::string> checked, unreadable;
    for (const RegisteredCommand& command : all_commands()) {
        if (belongs_to_a_stroke(command))
            continue;
        bool any = false;
        for (const std::span<const uint8_t> filling : fillings) {
            for (size_t payload = 0; payload <= longest_payload; payload += 2) {
                const std::string text = printed(record_of(command.header, payload, filling));
                if (text.empty() || text.find('\0') != text.npos)
                    continue;
                any = true;
                // Reading may bring values into their range, and texts round them; from then on they stay.
                const std::string again = printed(parsed(text));
                EXPECT_FALSE(again.empty()) << text;
                EXPECT_EQ(printed(parsed(again)), again) << text;
                break;
            }
        }
        (any ? checked : unreadable).insert(command.keyword);
    }
    EXPECT_GT(checked.size(), 200u);
    // Their payloads have counts within; tests of their own print and read them.
    EXPECT_EQ(unreadable, (std::set<std::string>{"correct_colors", "frisket_selection", "incremental_frisket_selection",
                                                 "text_curve_change", "without a keyword: 14"}));
}

TEST(ScriptRegistry, CarriesItemsOfLibrariesWhole)
{
    session_init();
    std::string digits;
    for (int i = 0; i < 64; ++i)
        digits += "0A";
    const std::string text =
        "variant_body \"Old\" \"Pens\" \"Nib\" size 66\n  hex_data  " + digits + "\n  hex_data  FF00\n";
    EXPECT_EQ(printed(parsed(text)), text);
}
