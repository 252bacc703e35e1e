#include "tavolin/scripts/value_descriptors.h"

#include "nxcore/strings/wide_string.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/scripts/script_text.h"
#include "tavolin/scripts/script_values.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdlib>
#include <cwctype>
#include <optional>
#include <span>

namespace
{

const ScriptValueSink* current_sink = nullptr;
bool any_described = false;
ScriptPosition record_end = 0;

// A word of scripts as people read it, unless the texts have a better one.
std::wstring readable(const std::wstring& category, std::string_view word)
{
    std::wstring text = utf8_to_w(std::string(word));
    if (StringTable::Instance().Contains(category, text))
        return StringTable::Instance().Lookup(category, text);
    if (text.ends_with(L"_slider"))
        text.resize(text.size() - std::wstring_view(L"_slider").size());
    std::ranges::replace(text, L'_', L' ');
    for (size_t i = 0; i < text.size(); ++i)
        if (i == 0 || text[i - 1] == L' ')
            text[i] = wchar_t(std::towupper(wint_t(text[i])));
    return text;
}

void report(std::string_view name, ScriptPosition position, int32_t size, ScriptValueKind kind, double least = 1,
            double most = 0)
{
    any_described = true;
    if (current_sink && size > 0 && position + size <= record_end) // a damaged record may be too short
        (*current_sink)({.name = readable(L"Script Values", name),
                         .position = position,
                         .size = size,
                         .kind = kind,
                         .least = least,
                         .most = most});
}

constexpr double fixed_one = 65536, fraction_one = 1 << 30;

// --- A record in the words of its text. The printer reads the values one by one; the words say what they are.

struct RecordedValue {
    ScriptPosition position;
    int32_t size; // in the script
    ScriptValueType type;
    bool is_text;
    int32_t number; // of 16 or 32 bits
};

struct Word {
    std::string name; // that stands before the value
    std::string value;
    bool quoted = false, is_flag = false;
};

std::vector<Word> words_of(const std::string& text)
{
    std::vector<Word> words;
    std::string name;
    for (size_t at = std::min(text.find(' '), text.size()); at < text.size();) {
        if (std::isspace(uint8_t(text[at]))) {
            ++at;
            continue;
        }
        const bool quoted = text[at] == '"';
        const size_t end = std::min(quoted ? text.find('"', at + 1) : text.find_first_of(" \n", at), text.size());
        const std::string word = text.substr(at + quoted, end - at - quoted);
        at = end + quoted;
        if (!quoted && (word == "checked" || word == "unchecked"))
            words.push_back({name, word == "checked" ? "1" : "0", false, true});
        else if (quoted || std::isdigit(uint8_t(word[0])) || word[0] == '-')
            words.push_back({name, word, quoted});
        else
            name = word;
    }
    return words;
}

std::optional<ScriptValueKind> kind_of_value(const RecordedValue& value, const Word& word)
{
    if (value.is_text || word.quoted)
        return value.is_text && word.quoted ? std::optional(ScriptValueKind::Text) : std::nullopt;
    if (value.type == ScriptValueType::Double)
        return ScriptValueKind::Double;
    const double shown = std::strtod(word.value.c_str(), nullptr);
    if (value.number == shown && value.size == 2)
        return word.is_flag ? ScriptValueKind::Flag : ScriptValueKind::Short;
    if (value.number == shown && word.value.find('.') == std::string::npos)
        return ScriptValueKind::Long;
    if (value.size != 4)
        return {};
    constexpr double rounding = 0.06; // some texts have one decimal
    const auto error = [shown](double number) {
        const double difference = std::abs(number - shown);
        return difference <= rounding ? difference : HUGE_VAL; // also for what is no number
    };
    if (error(value.number / fixed_one) <= rounding)
        return ScriptValueKind::Fixed;
    const double as_float = error(double(std::bit_cast<float>(value.number))),
                 as_fraction = error(value.number / fraction_one);
    if (std::min(as_float, as_fraction) > rounding)
        return {};
    return as_float < as_fraction ? ScriptValueKind::Float : ScriptValueKind::Fraction;
}

// A colour is one number in the script and three in its text.
bool is_colour(const RecordedValue& value, std::span<const Word> words)
{
    if (value.size != 4 || words.size() < 3 || words[0].name != "red")
        return false;
    const auto channel = [&](size_t i) { return std::atoi(words[i].value.c_str()); };
    return (value.number & 0xFFFFFF) == (channel(0) << 16 | channel(1) << 8 | channel(2));
}

void describe_value(const RecordedValue& value, std::vector<Word>& words)
{
    for (auto word = words.begin(); word != words.end(); ++word) {
        const bool colour = is_colour(value, std::span(word, words.end()));
        const std::optional<ScriptValueKind> kind =
            colour ? std::optional(ScriptValueKind::Colour) : kind_of_value(value, *word);
        if (!kind)
            continue;
        const std::string usual = value.is_text ? "name" : "value";
        report(colour ? "color" : word->name.empty() ? usual : word->name, value.position, value.size, *kind);
        words.erase(word, word + (colour ? 3 : 1));
        return;
    }
}

bool describe_by_text(ScriptSession& script, const ScriptRecordHeader& header)
{
    std::vector<RecordedValue> values;
    std::string text;
    script.on_read = [&](const ScriptSession::ReadValue& read) {
        RecordedValue value = {read.position, stored_size(read.byte_count, read.type), read.type, read.is_text, 0};
        if (read.type == ScriptValueType::Shorts && read.byte_count == 2)
            value.number = *static_cast<const int16_t*>(read.data);
        else if (read.type == ScriptValueType::Longs && read.byte_count == 4)
            value.number = *static_cast<const int32_t*>(read.data);
        else if (!read.is_text && read.type != ScriptValueType::Double)
            return; // only the command understands it
        values.push_back(value);
    };
    const ScriptTextSink before = exchange_script_text_sink([&text](std::string_view part) { text += part; });
    const bool printed = print_script_record(script, header);
    exchange_script_text_sink(before);
    script.on_read = nullptr;
    std::vector<Word> words = words_of(text.substr(0, text.find('\n')));
    for (const RecordedValue& value : values)
        describe_value(value, words);
    return printed;
}

} // namespace

void script_describe_flag(std::string_view name, ScriptPosition position)
{
    report(name, position, 2, ScriptValueKind::Flag);
}

void script_describe_short_pair(std::string_view name, ScriptPosition position, int16_t least, int16_t most)
{
    report(name, position, 2, ScriptValueKind::Short, least, most);
}

void script_describe_long_range(std::string_view name, ScriptPosition position, int32_t least, int32_t most)
{
    report(name, position, 4, ScriptValueKind::Long, least, most);
}

void script_describe_long(std::string_view name, ScriptPosition position, Fixed least, Fixed most)
{
    report(name, position, 4, ScriptValueKind::Fixed, least / fixed_one, most / fixed_one);
}

void script_describe_fixed230_range(std::string_view name, ScriptPosition position, int32_t least, int32_t most)
{
    report(name, position, 4, ScriptValueKind::Fraction, least / fraction_one, most / fraction_one);
}

void script_describe_float_pair(std::string_view name, ScriptPosition position, float least, float most)
{
    report(name, position, 4, ScriptValueKind::Float, double(least), double(most));
}

void script_describe_double_pair(std::string_view name, ScriptPosition position, double least, double most)
{
    report(name, position, 12, ScriptValueKind::Double, least, most);
}

void script_describe_action(std::string_view name, ScriptPosition position)
{
    report(name, position, 4, ScriptValueKind::Colour);
}

void script_describe_bytes(std::string_view name, ScriptPosition position, int32_t size)
{
    report(name, position, size, ScriptValueKind::Text);
}

bool describe_script_record(ScriptSession& script, const ScriptRecordHeader& header, const ScriptValueSink& sink)
{
    const ScriptPosition start = session_tell(script);
    const bool is_control = header.opcode == control_long_opcode || header.opcode == control_short_opcode;
    const ScriptCommandProc proc =
        is_control ? script_control(header.word2 & 0xFF).proc : script_opcode(header.opcode).proc;
    current_sink = &sink;
    any_described = false;
    record_end = start + header.PayloadSize();
    const bool described = proc && proc({.mode = ScriptMode::Describe, .session = &script, .header = header}) &&
                           (any_described || header.PayloadSize() == 0 ||
                            (session_seek(script, start) && describe_by_text(script, header)));
    current_sink = nullptr;
    return described && session_seek(script, start) && session_skip_record(script, header);
}

std::wstring script_record_name(const ScriptRecordHeader& header)
{
    const bool is_control = header.opcode == control_long_opcode || header.opcode == control_short_opcode;
    const ScriptCommandProc proc =
        is_control ? script_control(header.word2 & 0xFF).proc : script_opcode(header.opcode).proc;
    return readable(L"Script Commands", script_keyword_of(proc, !is_control && header.word2 & 1));
}
