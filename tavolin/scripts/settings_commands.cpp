#include "tavolin/scripts/settings_commands.h"

#include "tavolin/scripts/script_text.h"
#include "tavolin/scripts/script_values.h"
#include "tavolin/scripts/value_descriptors.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <iterator>
#include <numbers>

namespace
{

using Kind = ScriptSetting::Kind;

constexpr double one_degree = 65536 * std::numbers::pi / 180;

template <class Value>
Value& value_of(const ScriptSetting& setting)
{
    return *static_cast<Value*>(setting.value);
}

bool is_short(const ScriptSetting& setting)
{
    return setting.kind == Kind::Short || setting.kind == Kind::Word;
}

ScriptValueType type_of(const ScriptSetting& setting)
{
    return is_short(setting)              ? ScriptValueType::Shorts
           : setting.kind == Kind::Double ? ScriptValueType::Double
                                          : ScriptValueType::Longs;
}

int32_t memory_size(const ScriptSetting& setting)
{
    return is_short(setting) ? 2 : setting.kind == Kind::Double ? 8 : 4;
}

int32_t size_in_record(const ScriptSetting& setting)
{
    return stored_size(memory_size(setting), type_of(setting));
}

int count_of(const SettingsList& list)
{
    return list.item ? std::clamp(list.count(), 0, list.most) : 0;
}

// The settings of the command, then those of each item.
std::vector<ScriptSetting> record_order(std::vector<ScriptSetting> settings, const SettingsList& list)
{
    for (int i = 0; i < count_of(list); ++i)
        std::ranges::copy(list.settings_of(i), std::back_inserter(settings));
    return settings;
}

ScriptRecordHeader header_of(const SettingsCommand& command, const std::vector<ScriptSetting>& settings)
{
    ScriptRecordHeader header = {command.opcode, 0, 8 + command.overstated};
    for (const ScriptSetting& setting : settings)
        header.length += size_in_record(setting);
    return header;
}

std::vector<ScriptSetting> text_order(std::vector<ScriptSetting> settings)
{
    std::ranges::stable_sort(settings, {}, [](const ScriptSetting& setting) {
        return setting.line                 ? 4
               : setting.first_in_text      ? 0
               : setting.kind == Kind::Word ? 3
               : setting.last_in_text       ? 2
                                            : 1;
    });
    return settings;
}

// --- Text

bool parse_real(ScriptTextCursor& text, const ScriptSetting& setting)
{
    double number = 0;
    if (!text.ReadDouble(setting.keyword, number, setting.limits.least, setting.limits.most))
        return false;
    if (setting.kind == Kind::Single)
        value_of<float>(setting) = float(number);
    else if (setting.kind == Kind::Angle)
        value_of<Fixed>(setting) = Fixed(std::lround(number * one_degree));
    else
        value_of<double>(setting) = number;
    return true;
}

bool parse_value(ScriptTextCursor& text, const ScriptSetting& setting)
{
    const auto [least, most] = setting.limits;
    switch (setting.kind) {
    case Kind::Short:
        return text.ReadShort(setting.keyword, value_of<int16_t>(setting), int16_t(least), int16_t(most));
    case Kind::Long:
        return text.ReadLong(setting.keyword, value_of<int32_t>(setting), int32_t(least), int32_t(most));
    case Kind::Fixed:
        return text.ReadFixed(setting.keyword, value_of<Fixed>(setting), least, most);
    case Kind::Colour:
        return text.ReadColour(value_of<uint32_t>(setting), setting.keyword);
    case Kind::Word:
        value_of<int16_t>(setting) = text.MatchKeyword(setting.keyword);
        return value_of<int16_t>(setting) || setting.otherwise.empty() || text.ExpectKeyword(setting.otherwise);
    default:
        return parse_real(text, setting);
    }
}

bool parse(ScriptTextCursor& text, const std::vector<ScriptSetting>& settings)
{
    const char* line = nullptr;
    for (const ScriptSetting& setting : text_order(settings)) {
        if (setting.line != line && !(text.ExpectEnd() && text.NextLineExpecting(setting.line)))
            return false;
        line = setting.line;
        if (setting.may_be_missing && text.AtEnd())
            continue;
        if ((setting.lead && !text.ExpectKeyword(setting.lead)) || !parse_value(text, setting))
            return false;
    }
    return text.ExpectEnd();
}

bool parse_list(ScriptTextCursor& text, const SettingsList& list)
{
    for (int i = 0; i < count_of(list); ++i)
        if (!text.NextLineExpecting(list.item) || !parse(text, list.settings_of(i)))
            return false;
    return !list.item || (text.NextLineExpecting(list.end) && text.ExpectEnd());
}

std::string formatted(const char* format, double number)
{
    char text[64];
    std::snprintf(text, sizeof text, format, number);
    return text;
}

std::string printed(const ScriptSetting& setting)
{
    const std::string lead = setting.keyword.empty() ? "" : ' ' + setting.keyword;
    switch (setting.kind) {
    case Kind::Short:
        return lead + ' ' + std::to_string(value_of<int16_t>(setting));
    case Kind::Long:
        return lead + ' ' + std::to_string(value_of<int32_t>(setting));
    case Kind::Fixed:
        return lead + ' ' + formatted(setting.format, value_of<Fixed>(setting) / 65536.0);
    case Kind::Angle:
        return lead + ' ' + formatted(setting.format, value_of<Fixed>(setting) / one_degree);
    case Kind::Single:
        return lead + ' ' + formatted(setting.format, double(value_of<float>(setting)));
    case Kind::Double:
        return lead + ' ' + formatted(setting.format, value_of<double>(setting));
    case Kind::Word:
        return value_of<int16_t>(setting) ? lead : setting.otherwise.empty() ? "" : ' ' + setting.otherwise;
    case Kind::Colour:
        return ' ' + script_colour(value_of<uint32_t>(setting), setting.keyword);
    }
    return {};
}

std::string text_of(const char* keyword, const std::vector<ScriptSetting>& settings)
{
    std::string text = keyword;
    const char* line = nullptr;
    for (const ScriptSetting& setting : text_order(settings)) {
        if (setting.line != line)
            text += std::string("\n") + setting.line;
        line = setting.line;
        text += (setting.lead ? std::string(" ") + setting.lead : "") + printed(setting);
    }
    return text;
}

bool print_list(const SettingsList& list)
{
    for (int i = 0; i < count_of(list); ++i)
        if (!script_print_line("  " + text_of(list.item, list.settings_of(i))))
            return false;
    return !list.item || script_print_line(list.end);
}

// --- Records

bool is_number(const ScriptSetting& setting)
{
    return setting.kind == Kind::Single   ? std::isfinite(value_of<float>(setting))
           : setting.kind == Kind::Double ? std::isfinite(value_of<double>(setting))
                                          : true;
}

bool read(const ScriptCall& call, const std::vector<ScriptSetting>& settings, int32_t& left)
{
    for (const ScriptSetting& setting : settings) {
        left -= size_in_record(setting);
        if (left < 0)
            return setting.may_be_missing;
        if (!session_get_bytes(*call.session, setting.value, memory_size(setting), type_of(setting)) ||
            !is_number(setting))
            return false;
    }
    return true;
}

bool read(const ScriptCall& call, const std::vector<ScriptSetting>& settings, const SettingsList& list)
{
    int32_t left = call.header.PayloadSize();
    if (!read(call, settings, left) || (list.item && list.count() != count_of(list)))
        return false;
    for (int i = 0; i < count_of(list); ++i)
        if (!read(call, list.settings_of(i), left))
            return false;
    return true;
}

// --- Lists of scripts

void describe(const ScriptSetting& setting, ScriptPosition position)
{
    const std::string name = !setting.keyword.empty() ? setting.keyword
                             : setting.lead           ? setting.lead
                             : setting.name           ? setting.name
                                                      : "value";
    const auto [least, most] = setting.limits;
    const auto fixed = [](double limit, double one) {
        return Fixed(std::clamp(limit * one, -2147483648.0, 2147483647.0));
    };
    switch (setting.kind) {
    case Kind::Short:
        return script_describe_short_pair(name, position, int16_t(least), int16_t(most));
    case Kind::Long:
        return script_describe_long_range(name, position, int32_t(least), int32_t(most));
    case Kind::Fixed:
        return script_describe_long(name, position, fixed(least, 65536), fixed(most, 65536));
    case Kind::Angle:
        return script_describe_long(name, position, fixed(least, one_degree), fixed(most, one_degree));
    case Kind::Single:
        return script_describe_float_pair(name, position, float(least), float(most));
    case Kind::Double:
        return script_describe_double_pair(name, position, least, most);
    case Kind::Colour:
        return script_describe_action(setting.keyword.empty() ? "color" : "color_" + setting.keyword, position);
    case Kind::Word:
        return script_describe_flag(name, position);
    }
}

bool describe(const ScriptCall& call, const std::vector<ScriptSetting>& settings, const SettingsList& list)
{
    ScriptPosition position = session_tell(*call.session);
    if (!read(call, settings, list)) // it tells how many there are
        return false;
    for (const ScriptSetting& setting : record_order(settings, list)) {
        describe(setting, position);
        position += size_in_record(setting);
    }
    return true;
}

} // namespace

ScriptSetting ScriptSetting::FirstInText() const
{
    ScriptSetting changed = *this;
    changed.first_in_text = true;
    return changed;
}

ScriptSetting ScriptSetting::LastInText() const
{
    ScriptSetting changed = *this;
    changed.last_in_text = true;
    return changed;
}

ScriptSetting ScriptSetting::MayBeMissing() const
{
    ScriptSetting changed = *this;
    changed.may_be_missing = true;
    return changed;
}

ScriptSetting ScriptSetting::After(const char* word) const
{
    ScriptSetting changed = *this;
    changed.lead = word;
    return changed;
}

ScriptSetting ScriptSetting::OnLine(const char* keyword) const
{
    ScriptSetting changed = *this;
    changed.line = keyword;
    return changed;
}

ScriptSetting ScriptSetting::Called(const char* name) const
{
    ScriptSetting changed = *this;
    changed.name = name;
    return changed;
}

ScriptSetting short_setting(const char* keyword, int16_t& value, SettingLimits limits)
{
    return {keyword, Kind::Short, &value, limits};
}

ScriptSetting long_setting(const char* keyword, int32_t& value, SettingLimits limits)
{
    return {keyword, Kind::Long, &value, limits};
}

ScriptSetting fixed_setting(const char* keyword, Fixed& value, SettingLimits limits, const char* format)
{
    return {keyword, Kind::Fixed, &value, limits, format};
}

ScriptSetting angle_setting(const char* keyword, Fixed& value, SettingLimits limits, const char* format)
{
    return {keyword, Kind::Angle, &value, limits, format};
}

ScriptSetting single_setting(const char* keyword, float& value, SettingLimits limits, const char* format)
{
    return {keyword, Kind::Single, &value, limits, format};
}

ScriptSetting double_setting(const char* keyword, double& value, SettingLimits limits, const char* format)
{
    return {keyword, Kind::Double, &value, limits, format};
}

ScriptSetting colour_setting(const char* suffix, uint32_t& value)
{
    return {suffix, Kind::Colour, &value, {}};
}

ScriptSetting word_setting(const char* word, int16_t& value, const char* otherwise)
{
    ScriptSetting setting = {word, Kind::Word, &value, {}};
    setting.otherwise = otherwise;
    return setting;
}

bool run_settings_command(const ScriptCall& call, const SettingsCommand& command, ScriptCommandProc proc,
                          const std::vector<ScriptSetting>& settings, const std::function<void()>& play_back,
                          const SettingsList& list)
{
    switch (call.mode) {
    case ScriptMode::Register:
        register_script_keyword(command.keyword, proc);
        register_script_opcode(command.opcode, proc, command.needs);
        return true;
    case ScriptMode::ParseText: {
        if (!parse(*call.text, settings) || !parse_list(*call.text, list))
            return false;
        const std::vector<ScriptSetting> all = record_order(settings, list);
        session_put_header(*call.session, header_of(command, all));
        for (const ScriptSetting& setting : all)
            session_put_bytes(*call.session, setting.value, memory_size(setting), type_of(setting));
        return true;
    }
    case ScriptMode::PrintText:
        return read(call, settings, list) && script_print_line(settings_text(command, settings)) && print_list(list);
    case ScriptMode::PlayBack:
        if (!read(call, settings, list))
            return false;
        play_back();
        return true;
    case ScriptMode::Describe:
        return describe(call, settings, list);
    }
    return false;
}

void record_settings(const SettingsCommand& command, const std::vector<ScriptSetting>& settings,
                     const SettingsList& list)
{
    const std::vector<ScriptSetting> all = record_order(settings, list);
    record_script_header(header_of(command, all));
    for (const ScriptSetting& setting : all)
        record_script_bytes(setting.value, memory_size(setting), type_of(setting));
}

std::string settings_text(const SettingsCommand& command, const std::vector<ScriptSetting>& settings)
{
    return text_of(command.keyword, settings);
}
