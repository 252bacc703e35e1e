#pragma once

#include "tavolin/scripts/script_commands.h"

#include <functional>
#include <initializer_list>
#include <span>

// Commands whose record is a row of numbers, and whose text is one line with a word before each of them.

enum class ScriptNumber {
    Short,
    Long,
    Place,    // 16.16, written with one decimal
    Fixed,    // 16.16
    Value,    // 16.16, in a wide column; its keyword may be empty
    Fraction, // 2.30
};

struct ScriptNumberField {
    const char* keyword;
    ScriptNumber kind = ScriptNumber::Short;
    double least = 1, most = 0; // text is brought between them, unless they are the wrong way round
};

struct NumberScriptCommand {
    const char* keyword;
    uint16_t opcode;
    uint16_t needs;
    std::span<const ScriptNumberField> fields;
};

// In all its modes.
using ScriptNumbers = std::span<const int32_t>;
bool run_number_script_command(const ScriptCall& call, const NumberScriptCommand& command, ScriptCommandProc proc,
                               const std::function<void(ScriptNumbers)>& play_back);

// A number of a record that is played, in the field's own unit and within its range.
double played_number(const ScriptNumberField& field, int32_t told);

// Those of a whole record, one after the other.
class PlayedNumbers
{
public:
    PlayedNumbers(std::span<const ScriptNumberField> fields, ScriptNumbers told) : m_fields(fields), m_told(told) {}

    double operator()()
    {
        const size_t now = m_next++;
        return played_number(m_fields[now], m_told[now]);
    }

private:
    const std::span<const ScriptNumberField> m_fields;
    const ScriptNumbers m_told;
    size_t m_next = 0;
};

void record_script_numbers(const NumberScriptCommand& command, ScriptNumbers values);
void record_script_numbers(const NumberScriptCommand& command, std::initializer_list<int32_t> values);

// A switch of the interface: "KEYWORD checked" or "KEYWORD unchecked".
struct SwitchScriptCommand {
    const char* keyword;
    uint16_t control;
};
bool run_switch_script_command(const ScriptCall& call, const SwitchScriptCommand& command, ScriptCommandProc proc,
                               const std::function<void(bool on)>& play_back);
