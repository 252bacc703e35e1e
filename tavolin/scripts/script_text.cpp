#include "tavolin/scripts/script_text.h"

#include "bristlon/shared/fixed_math.h"
#include "tavolin/base/toolbox/pascal_strings.h"
#include "tavolin/document/canvas.h"

#include <charconv>
#include <cstdio>
#include <cstring>
#include <numbers>

namespace
{

bool is_blank(char c)
{
    const uint8_t byte = uint8_t(c);
    return byte > 0 && byte <= 32 && c != '\r';
}

bool is_digit(char c)
{
    return c >= '0' && c <= '9';
}

bool is_word_character(char c)
{
    return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || c == '_';
}

int hex_digit(char c)
{
    if (is_digit(c))
        return c - '0';
    const char upper = char(c & ~0x20);
    return upper >= 'A' && upper <= 'Z' ? upper - 'A' + 10 : -1;
}

constexpr size_t longest_word = 62;

template <class Value>
void bring_between(Value& value, Value least, Value most)
{
    if (least <= most)
        value = std::clamp(value, least, most);
}

ScriptTextSink& text_sink()
{
    static ScriptTextSink sink;
    return sink;
}

template <class... Values>
bool print_formatted(const char* format, std::string_view keyword, Values... values)
{
    char text[64];
    const int length = std::snprintf(text, sizeof text, format, values...);
    return script_put_text(std::string(keyword) + " " + std::string(text, size_t(length)) + "\n");
}

int16_t rounded(int64_t fixed)
{
    return int16_t((fixed + 0x8000) >> 16);
}

} // namespace

ScriptTextCursor::ScriptTextCursor(std::string text, NextLine more)
    : m_line(std::move(text)), m_next_line(std::move(more))
{
    m_line.push_back('\r'); // the end that scanners stop at
}

bool ScriptTextCursor::Fail(ScriptTextError what)
{
    m_error = what;
    return false;
}

void ScriptTextCursor::SkipBlanks()
{
    while (is_blank(m_line[m_at]))
        ++m_at;
}

bool ScriptTextCursor::AtEnd()
{
    SkipBlanks();
    return m_line[m_at] == '\r' || m_line[m_at] == 0;
}

bool ScriptTextCursor::ScanWord(std::string& word)
{
    if (!is_word_character(m_line[m_at]))
        return false;
    const size_t start = m_at;
    while (is_word_character(m_line[m_at]) || is_digit(m_line[m_at]))
        ++m_at;
    word = m_line.substr(start, std::min(m_at - start, longest_word));
    return true;
}

bool ScriptTextCursor::ScanKeyword(std::string& word)
{
    const size_t start = m_at;
    while (is_digit(m_line[m_at]))
        ++m_at;
    std::string rest;
    if (!ScanWord(rest)) {
        m_at = start;
        return false;
    }
    word = m_line.substr(start, m_at - start);
    return true;
}

bool ScriptTextCursor::ScanCharacters(std::string& text, size_t most)
{
    SkipBlanks();
    const auto is_printable = [](char character) { return character > ' ' && character < 127; };
    for (; text.size() < most && is_printable(m_line[m_at]); SkipBlanks())
        text.push_back(m_line[m_at++]);
    return !text.empty();
}

bool ScriptTextCursor::ScanQuoted(std::string& text)
{
    if (m_line[m_at] != '"')
        return false;
    const size_t end = m_line.find_first_of("\"\r", m_at + 1);
    if (end == std::string::npos || m_line[end] != '"')
        return false;
    text = m_line.substr(m_at + 1, end - m_at - 1);
    m_at = end + 1;
    return true;
}

bool ScriptTextCursor::ScanInteger(int32_t& value)
{
    const char* const start = m_line.data() + m_at;
    const char* digits = start + (*start == '-');
    if (!is_digit(*digits))
        return false;
    uint32_t magnitude = 0;
    while (is_digit(*digits))
        magnitude = magnitude * 10 + uint32_t(*digits++ - '0');
    value = int32_t(*start == '-' ? 0 - magnitude : magnitude);
    m_at = size_t(digits - m_line.data());
    return true;
}

bool ScriptTextCursor::ScanLong(int32_t& value)
{
    size_t digits = m_at + (m_line[m_at] == '-');
    if (m_line[digits] != '0' || !(is_digit(m_line[digits + 1]) || (m_line[digits + 1] | 0x20) == 'x'))
        return ScanInteger(value);
    const bool negative = m_line[m_at] == '-';
    const int base = (m_line[digits + 1] | 0x20) == 'x' ? 16 : 8;
    digits += base == 16 ? 2 : 1;
    uint32_t magnitude = 0;
    for (int digit; (digit = hex_digit(m_line[digits])) >= 0 && digit < base; ++digits)
        magnitude = magnitude * uint32_t(base) + uint32_t(digit);
    value = int32_t(negative ? 0 - magnitude : magnitude);
    m_at = digits;
    return true;
}

bool ScriptTextCursor::ScanReal(double& value)
{
    SkipBlanks();
    const char* const end = m_line.data() + m_line.size();
    const char* start = m_line.data() + m_at;
    start += *start == '+';
    const std::from_chars_result result = std::from_chars(start, end, value);
    if (result.ec != std::errc{} || !std::isfinite(value))
        return false;
    m_at = size_t(result.ptr - m_line.data());
    return true;
}

bool ScriptTextCursor::ScanHexByte(uint8_t& value)
{
    const int high = hex_digit(m_line[m_at]);
    const int low = high < 0 ? -1 : hex_digit(m_line[m_at + 1]);
    if (high > 15 || low < 0 || low > 15)
        return false;
    value = uint8_t(high << 4 | low);
    m_at += 2;
    return true;
}

std::string ScriptTextCursor::ScanRest()
{
    const size_t start = m_at;
    m_at = m_line.find('\r', m_at);
    return m_line.substr(start, m_at - start);
}

bool ScriptTextCursor::MatchKeyword(std::string_view word)
{
    if (AtEnd())
        return false;
    const size_t start = m_at;
    std::string next;
    if (!ScanWord(next))
        return Fail(ScriptTextError::KeywordMissing);
    if (next != word) {
        m_at = start;
        return false;
    }
    SkipBlanks();
    return true;
}

bool ScriptTextCursor::ExpectKeyword(std::string_view word)
{
    SkipBlanks();
    m_expected = word;
    if (!ScanWord(m_found))
        return Fail(ScriptTextError::KeywordMissing);
    if (m_found != word)
        return Fail(ScriptTextError::WrongKeyword);
    SkipBlanks();
    return true;
}

bool ScriptTextCursor::StartNumber(std::string_view keyword)
{
    if (!keyword.empty() && !ExpectKeyword(keyword))
        return false;
    return AtEnd() ? Fail(ScriptTextError::NumberMissing) : true;
}

bool ScriptTextCursor::ReadShort(std::string_view keyword, int16_t& value, int16_t least, int16_t most)
{
    int32_t number = 0;
    if (!StartNumber(keyword))
        return false;
    if (!ScanInteger(number))
        return Fail(ScriptTextError::NotANumber);
    SkipBlanks();
    value = int16_t(number);
    bring_between(value, least, most);
    return true;
}

bool ScriptTextCursor::ReadColour(uint32_t& colour, std::string_view suffix)
{
    uint32_t read = 0;
    for (const char* const part : {"red", "green", "blue"}) {
        int16_t level = 0;
        if (!ReadShort(std::string(part).append(suffix), level, 0, 255))
            return false;
        read = read << 8 | uint32_t(level);
    }
    colour = read;
    return true;
}

bool ScriptTextCursor::ReadLong(std::string_view keyword, int32_t& value, int32_t least, int32_t most)
{
    if (!StartNumber(keyword))
        return false;
    if (!ScanLong(value))
        return Fail(ScriptTextError::NotANumber);
    SkipBlanks();
    bring_between(value, least, most);
    return true;
}

bool ScriptTextCursor::ReadDouble(std::string_view keyword, double& value, double least, double most)
{
    if (!StartNumber(keyword))
        return false;
    if (!ScanReal(value))
        return Fail(ScriptTextError::NotANumber);
    SkipBlanks();
    bring_between(value, least, most);
    return true;
}

bool ScriptTextCursor::ReadFixed(std::string_view keyword, Fixed& value, double least, double most)
{
    double number = 0;
    if (!ReadDouble(keyword, number, least, most))
        return false;
    value = to_fixed(number);
    return true;
}

bool ScriptTextCursor::ReadName(std::string& text)
{
    if (AtEnd())
        return Fail(ScriptTextError::TextMissing);
    if (!ScanQuoted(text))
        return Fail(ScriptTextError::NotAQuotedText);
    SkipBlanks();
    return true;
}

bool ScriptTextCursor::ExpectEnd()
{
    return AtEnd() ? true : Fail(ScriptTextError::TooMuch);
}

bool ScriptTextCursor::NextLineExpecting(std::string_view keyword)
{
    if (!m_next_line)
        return Fail(ScriptTextError::NoText);
    if (!m_next_line(m_line))
        return Fail(ScriptTextError::LineMissing);
    m_line.push_back('\r');
    m_at = 0;
    SkipBlanks();
    m_expected = keyword;
    if (!ScanWord(m_found))
        return Fail(ScriptTextError::NoWord);
    return m_found == keyword ? true : Fail(ScriptTextError::WrongLine);
}

bool script_parse_control_value(const ScriptCall& call, uint16_t control, ControlForm form)
{
    ScriptTextCursor& text = *call.text;
    Fixed value = 0;
    if (form == ControlForm::Real || form == ControlForm::Integer) {
        if (!text.ReadFixed({}, value))
            return false;
    } else {
        int16_t number = 0;
        if (!text.ReadShort({}, number))
            return false;
        if (form == ControlForm::Percent) {
            if (number < 0)
                return text.Fail(ScriptTextError::NegativePercent);
            if (!text.ExpectKeyword("percent"))
                return false;
            value = to_fixed(number / 100.0);
        } else {
            if (!text.ExpectKeyword("degrees"))
                return false;
            value = to_fixed(number * std::numbers::pi / 180);
        }
    }
    if (!text.ExpectEnd())
        return false;
    session_put_control_long(*call.session, control, value);
    return true;
}

bool script_parse_control_short(const ScriptCall& call, uint16_t control)
{
    int16_t value = 0;
    if (!call.text->ReadShort({}, value) || !call.text->ExpectEnd())
        return false;
    session_put_control_short(*call.session, control, value);
    return true;
}

bool script_parse_control_checkbox(const ScriptCall& call, uint16_t control)
{
    std::string word;
    call.text->SkipBlanks();
    if (!call.text->ScanWord(word) || (word != "checked" && word != "unchecked"))
        return call.text->Fail(ScriptTextError::NotACheckBox);
    if (!call.text->ExpectEnd())
        return false;
    session_put_control_short(*call.session, control, word == "checked");
    return true;
}

void set_script_text_sink(ScriptTextSink sink)
{
    text_sink() = std::move(sink);
}

ScriptTextSink exchange_script_text_sink(ScriptTextSink sink)
{
    return std::exchange(text_sink(), std::move(sink));
}

bool script_put_text(std::string_view text)
{
    if (text_sink())
        text_sink()(text);
    return true;
}

bool script_print_line(std::string_view line)
{
    return script_put_text(std::string(line) + "\n");
}

bool script_print_control_value(std::string_view keyword, Fixed value, ControlForm form)
{
    switch (form) {
    case ControlForm::Percent:
        return print_formatted("%d percent", keyword, rounded(int64_t(value) * 100));
    case ControlForm::Degrees:
        return print_formatted("%d degrees", keyword, rounded(std::llround(value * 180.0 / std::numbers::pi)));
    case ControlForm::Real:
        return print_formatted("%10.5f", keyword, value / 65536.0);
    case ControlForm::Integer:
        if (value & 0xFFFF)
            return print_formatted("%.5f", keyword, value / 65536.0);
        return print_formatted("%d", keyword, rounded(value));
    }
    return true;
}

bool script_print_control_checkbox(std::string_view keyword, bool on)
{
    return script_print_line(std::string(keyword) + (on ? " checked" : " unchecked"));
}

bool script_print_name_int(std::string_view keyword, int16_t value)
{
    return print_formatted("%d", keyword, value);
}

bool script_print_name(std::string_view keyword, std::string_view name)
{
    std::string line(keyword);
    line += ' ';
    line += script_quoted(name);
    return script_print_line(line);
}

std::string script_colour(uint32_t colour, std::string_view suffix)
{
    std::string text;
    int shift = 16;
    for (const char* const part : {"red", " green", " blue"}) {
        text.append(part).append(suffix) += ' ' + std::to_string(colour >> shift & 0xFF);
        shift -= 8;
    }
    return text;
}

std::string script_quoted(std::string_view name)
{
    std::string quoted(1, '"');
    for (const char character : name)
        quoted += character == '"' ? '\'' : character == '\r' || character == '\n' || character == 0 ? ' ' : character;
    return quoted + '"';
}

bool print_script_record(ScriptSession& script, const ScriptRecordHeader& header)
{
    const bool wide = header.opcode == control_long_opcode;
    const bool is_control = wide || header.opcode == control_short_opcode;
    const ScriptControl& control = script_control(header.word2 & 0xFF);
    const ScriptCommandProc proc = is_control ? control.proc : script_opcode(header.opcode).proc;
    return proc && (!is_control || control.wide == wide) &&
           proc({.mode = ScriptMode::PrintText, .session = &script, .header = header});
}

std::string script_date_time_text(const DateParts& time, std::string_view before_date, std::string_view before_time)
{
    const uint32_t seconds = DateToSeconds(&time);
    uint8_t text[256];
    IUDateString(seconds, kAbbreviatedDate, text);
    std::string line = std::string(before_date) + pstring_to_string(text);
    IUTimeString(seconds, false, text);
    return line.append(before_time) + pstring_to_string(text);
}

bool script_read_date_time(ScriptTextCursor& text, DateParts& time)
{
    if (!text.ExpectKeyword("date"))
        return false;
    SecondsToDate(GetDateTime(nullptr), &time);
    const std::string rest = text.ScanRest();
    const size_t word = rest.find("time");
    ParseDate(PascalName(rest.substr(0, word)).text, &time);
    if (word != std::string::npos && ParseTime(PascalName(rest.substr(word + std::strlen("time"))).text, &time))
        time.second = 0;
    DateParts whole = time;
    SecondsToDate(DateToSeconds(&time), &whole); // and with it the day of the week
    time = whole;
    return true;
}

bool run_bare_script_command(const ScriptCall& call, const BareScriptCommand& command, ScriptCommandProc proc,
                             void (*play_back)())
{
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword(command.keyword, proc);
        register_script_opcode(command.opcode, proc, command.needs);
        return true;
    case ScriptMode::ParseText:
        if (!call.text->ExpectEnd())
            return false;
        session_put_opcode(*call.session, command.opcode);
        return true;
    case ScriptMode::PrintText:
        return script_print_line(command.keyword);
    case ScriptMode::PlayBack:
        play_back();
        return true;
    case ScriptMode::Describe:
        return true;
    }
    return false;
}

bool run_bare_script_command(const ScriptCall& call, const BareScriptCommand& command, ScriptCommandProc proc,
                             void (*play_back)(canvas& document))
{
    if (call.mode != ScriptMode::PlayBack)
        return run_bare_script_command(call, command, proc, [] {});
    if (canvas* const document = current_document())
        play_back(*document);
    return true;
}
