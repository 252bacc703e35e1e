#pragma once

#include "platform/toolbox/text.h"
#include "tavolin/scripts/script_commands.h"

#include <functional>
#include <limits>
#include <optional>
#include <string>
#include <string_view>

struct canvas;

// The text form of scripts: one line a record, the keyword first.

enum class ScriptTextError : int16_t {
    None = 0,
    NoWord = 1,
    UnknownKeyword = 2,
    NumberMissing = 6,
    NotANumber = 7,
    TextMissing = 8,
    NotAQuotedText = 9,
    TooMuch = 12,
    NegativePercent = 13,
    NotACheckBox = 14,
    KeywordMissing = 17,
    WrongKeyword = 18,
    LineMissing = 19,
    WrongLine = 20,
    NotHexadecimal = 22,
    NoText = 23,
};

// Reads the arguments of one line. A reader that fails sets the error and answers false or nothing.
class ScriptTextCursor
{
public:
    using NextLine = std::function<bool(std::string& line)>;
    explicit ScriptTextCursor(std::string text, NextLine more = nullptr);

    // --- Scanning; the cursor stays when nothing fits.
    void SkipBlanks();
    bool AtEnd();
    bool ScanWord(std::string& word);    // keeps 62 characters
    bool ScanKeyword(std::string& word); // of a line; it may begin with a digit
    bool ScanQuoted(std::string& text);
    bool ScanCharacters(std::string& text, size_t most); // without blanks, up to the end of the line
    bool ScanInteger(int32_t& value);                    // decimal
    bool ScanLong(int32_t& value);                       // also 0x… and octal 0…
    bool ScanReal(double& value);
    bool ScanHexByte(uint8_t& value);
    std::string ScanRest(); // up to the end of the line

    // --- Reading arguments. Values are brought between `least` and `most` unless these are the wrong way round.
    bool MatchKeyword(std::string_view word);  // an optional one: no error when another word follows
    bool ExpectKeyword(std::string_view word); // the words of a keyword are required when it is not empty
    bool ReadShort(std::string_view keyword, int16_t& value, int16_t least = 1, int16_t most = 0);
    bool ReadLong(std::string_view keyword, int32_t& value, int32_t least = 1, int32_t most = 0);
    bool ReadFixed(std::string_view keyword, Fixed& value, double least = 1, double most = 0);
    bool ReadDouble(std::string_view keyword, double& value, double least = 1, double most = 0);
    bool ReadName(std::string& text);
    bool ReadColour(uint32_t& colour, std::string_view suffix = {}); // 0x00RRGGBB; of "red", "green" and "blue"
    bool ExpectEnd();
    bool NextLineExpecting(std::string_view keyword); // records of several lines

    bool Fail(ScriptTextError what);
    ScriptTextError Error() const { return m_error; }
    void ClearError() { m_error = ScriptTextError::None; }
    const std::string& ErrorExpected() const { return m_expected; } // the keyword
    const std::string& ErrorFound() const { return m_found; }

private:
    bool StartNumber(std::string_view keyword);

    std::string m_line;
    size_t m_at = 0;
    NextLine m_next_line;
    ScriptTextError m_error = ScriptTextError::None;
    std::string m_expected;
    std::string m_found;
};

// How the text shows a 16.16 value.
enum class ControlForm { Percent = 1, Degrees = 2, Real = 3, Integer = 4 };
bool script_parse_control_value(const ScriptCall& call, uint16_t control, ControlForm form);
bool script_parse_control_short(const ScriptCall& call, uint16_t control);
bool script_parse_control_checkbox(const ScriptCall& call, uint16_t control);

// --- Printing. The lines of an export go to the sink that is set.
using ScriptTextSink = std::function<void(std::string_view text)>;
void set_script_text_sink(ScriptTextSink sink);
ScriptTextSink exchange_script_text_sink(ScriptTextSink sink); // the one before
bool script_put_text(std::string_view text);                   // always true
bool script_print_line(std::string_view line);
bool script_print_control_value(std::string_view keyword, Fixed value, ControlForm form);
bool script_print_control_checkbox(std::string_view keyword, bool on);
bool script_print_name_int(std::string_view keyword, int16_t value);
bool script_print_name(std::string_view keyword, std::string_view name);
std::string script_quoted(std::string_view name);                         // without what would end it too early
std::string script_colour(uint32_t colour, std::string_view suffix = {}); // as ReadColour reads it

// One record whose header has been read. False: it has no text.
bool print_script_record(ScriptSession& script, const ScriptRecordHeader& header);

// "date … time …", without the seconds. Reading takes the present day or time for what it cannot read.
std::string script_date_time_text(const DateParts& time, std::string_view before_date = "date ",
                                  std::string_view before_time = " time ");
bool script_read_date_time(ScriptTextCursor& text, DateParts& time);

// A command without arguments, in all its modes.
struct BareScriptCommand {
    const char* keyword;
    uint16_t opcode;
    uint16_t needs = ScriptNeeds::Nothing;
};
bool run_bare_script_command(const ScriptCall& call, const BareScriptCommand& command, ScriptCommandProc proc,
                             void (*play_back)());
bool run_bare_script_command(const ScriptCall& call, const BareScriptCommand& command, ScriptCommandProc proc,
                             void (*play_back)(canvas& document)); // on the current one
