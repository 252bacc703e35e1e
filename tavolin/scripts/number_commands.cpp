#include "tavolin/scripts/number_commands.h"

#include "tavolin/scripts/script_text.h"
#include "tavolin/scripts/value_descriptors.h"

#include <algorithm>
#include <cstdio>
#include <vector>

namespace
{

constexpr double fixed_one = 65536, fraction_one = 1 << 30;

int32_t record_size(const NumberScriptCommand& command)
{
    int32_t size = 8;
    for (const ScriptNumberField& field : command.fields)
        size += field.kind == ScriptNumber::Short ? 2 : 4;
    return size;
}

bool parse_number(ScriptTextCursor& text, const ScriptNumberField& field, int32_t& value)
{
    if (field.kind == ScriptNumber::Short) {
        int16_t number = 0;
        if (!text.ReadShort(field.keyword, number, int16_t(field.least), int16_t(field.most)))
            return false;
        value = number;
        return true;
    }
    if (field.kind == ScriptNumber::Long)
        return text.ReadLong(field.keyword, value, int32_t(field.least), int32_t(field.most));
    if (field.kind == ScriptNumber::Fixed || field.kind == ScriptNumber::Place || field.kind == ScriptNumber::Value)
        return text.ReadFixed(field.keyword, value, field.least, field.most);
    double number = 0;
    if (!text.ReadDouble(field.keyword, number, field.least, field.most))
        return false;
    value = int32_t(std::clamp(number * fraction_one + 0.5, -2147483648.0, 2147483647.0));
    return true;
}

bool parse(const ScriptCall& call, const NumberScriptCommand& command)
{
    std::vector<int32_t> values(command.fields.size());
    for (size_t i = 0; i < values.size(); ++i)
        if (!parse_number(*call.text, command.fields[i], values[i]))
            return false;
    if (!call.text->ExpectEnd())
        return false;
    session_put_header(*call.session, {command.opcode, 0, record_size(command)});
    for (size_t i = 0; i < values.size(); ++i)
        if (command.fields[i].kind == ScriptNumber::Short)
            session_put_short(*call.session, int16_t(values[i]));
        else
            session_put_long(*call.session, values[i]);
    return true;
}

bool read(const ScriptCall& call, const NumberScriptCommand& command, std::vector<int32_t>& values)
{
    if (call.header.length < record_size(command))
        return false;
    for (const ScriptNumberField& field : command.fields) {
        int32_t value = 0;
        int16_t number = 0;
        if (field.kind == ScriptNumber::Short) {
            if (!session_get_short(*call.session, number))
                return false;
            value = number;
        } else if (!session_get_long(*call.session, value)) {
            return false;
        }
        values.push_back(value);
    }
    return true;
}

void print(const NumberScriptCommand& command, ScriptNumbers values)
{
    std::string line = command.keyword;
    for (size_t i = 0; i < values.size(); ++i) {
        const ScriptNumberField& field = command.fields[i];
        line += (*field.keyword ? std::string(" ") : "") + field.keyword + ' ';
        if (field.kind == ScriptNumber::Short || field.kind == ScriptNumber::Long) {
            line += std::to_string(values[i]);
            continue;
        }
        char number[32];
        const char* const form = field.kind == ScriptNumber::Place   ? "%4.1f"
                                 : field.kind == ScriptNumber::Value ? "%10.5f"
                                                                     : "%8.5f";
        std::snprintf(number, sizeof number, form,
                      values[i] / (field.kind == ScriptNumber::Fraction ? fraction_one : 65536.0));
        line += number;
    }
    script_print_line(line);
}

void describe(const ScriptCall& call, const NumberScriptCommand& command)
{
    ScriptPosition position = session_tell(*call.session);
    for (const ScriptNumberField& field : command.fields) {
        const auto scaled = [&](double value, double one) {
            return int32_t(std::clamp(value * one, -2147483648.0, 2147483647.0));
        };
        switch (field.kind) {
        case ScriptNumber::Short:
            script_describe_short_pair(field.keyword, position, int16_t(field.least), int16_t(field.most));
            break;
        case ScriptNumber::Long:
            script_describe_long_range(field.keyword, position, int32_t(field.least), int32_t(field.most));
            break;
        case ScriptNumber::Place:
        case ScriptNumber::Fixed:
        case ScriptNumber::Value:
            script_describe_long(field.keyword, position, scaled(field.least, fixed_one),
                                 scaled(field.most, fixed_one));
            break;
        case ScriptNumber::Fraction:
            script_describe_fixed230_range(field.keyword, position, scaled(field.least, fraction_one),
                                           scaled(field.most, fraction_one));
            break;
        }
        position += field.kind == ScriptNumber::Short ? 2 : 4;
    }
}

} // namespace

bool run_number_script_command(const ScriptCall& call, const NumberScriptCommand& command, ScriptCommandProc proc,
                               const std::function<void(ScriptNumbers)>& play_back)
{
    std::vector<int32_t> values;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword(command.keyword, proc);
        register_script_opcode(command.opcode, proc, command.needs);
        return true;
    case ScriptMode::ParseText:
        return parse(call, command);
    case ScriptMode::PrintText:
        if (!read(call, command, values))
            return false;
        print(command, values);
        return true;
    case ScriptMode::PlayBack:
        if (!read(call, command, values))
            return false;
        play_back(values);
        return true;
    case ScriptMode::Describe:
        describe(call, command);
        return true;
    }
    return false;
}

double played_number(const ScriptNumberField& field, int32_t told)
{
    const bool is_whole = field.kind == ScriptNumber::Short || field.kind == ScriptNumber::Long;
    const double one = is_whole ? 1 : field.kind == ScriptNumber::Fraction ? fraction_one : fixed_one;
    return std::clamp(told / one, field.least, field.most);
}

void record_script_numbers(const NumberScriptCommand& command, ScriptNumbers values)
{
    record_script_header({command.opcode, 0, record_size(command)});
    size_t at = 0;
    for (const int32_t value : values)
        if (command.fields[at++].kind == ScriptNumber::Short)
            record_script_short(int16_t(value));
        else
            record_script_long(value);
}

void record_script_numbers(const NumberScriptCommand& command, std::initializer_list<int32_t> values)
{
    record_script_numbers(command, ScriptNumbers(values.begin(), values.size()));
}

bool run_switch_script_command(const ScriptCall& call, const SwitchScriptCommand& command, ScriptCommandProc proc,
                               const std::function<void(bool on)>& play_back)
{
    int16_t on = 0;
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword(command.keyword, proc);
        register_script_control(command.control, proc, false);
        return true;
    case ScriptMode::ParseText:
        return script_parse_control_checkbox(call, command.control);
    case ScriptMode::PrintText:
        return session_get_short(*call.session, on) && script_print_control_checkbox(command.keyword, on != 0);
    case ScriptMode::PlayBack:
        if (!session_get_short(*call.session, on))
            return false;
        play_back(on != 0);
        return true;
    case ScriptMode::Describe:
        return session_skip_record(*call.session, call.header);
    }
    return false;
}
