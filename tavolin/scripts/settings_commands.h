#pragma once

#include "platform/toolbox/types.h"
#include "tavolin/scripts/script_commands.h"

#include <functional>
#include <string>
#include <vector>

// Commands whose record holds the settings of a command, one after the other, and whose text is one line with a word
// before each of them.
//
//     struct Grain {
//         Fixed amount = 0x8000;
//         int16_t source = 1;
//         uint32_t colour = 0;
//     };
//     std::vector<ScriptSetting> settings_of(Grain& grain)
//     {
//         return {fixed_setting("amount", grain.amount, {0, 1}), short_setting("using", grain.source, {1, 7}),
//                 colour_setting("", grain.colour)};
//     }
//     constexpr SettingsCommand record = {"add_grain", 199};
//
//     bool grain_command(const ScriptCall& call)
//     {
//         Grain grain;
//         return run_settings_command(call, record, grain_command, settings_of(grain), [&] { add_grain(grain); });
//     }
//
// And to record: record_settings(record, settings_of(grain)).

struct SettingsCommand {
    const char* keyword;
    uint16_t opcode;
    uint16_t needs = ScriptNeeds::Picture;
    int32_t overstated = 0; // bytes that the header counts and the record does not have
};

// Text is brought between the limits, unless they are the wrong way round. Records are played as they are: whoever
// counts, divides or indexes by a setting checks it. Only numbers that are none are refused.
struct SettingLimits {
    double least = 1, most = 0;
};

struct ScriptSetting {
    enum class Kind { Short, Long, Fixed, Angle, Single, Double, Colour, Word };

    std::string keyword;
    Kind kind;
    void* value;
    SettingLimits limits;
    const char* format = nullptr; // of the printed number
    bool first_in_text = false;   // though it stands later in the record
    bool last_in_text = false;
    bool may_be_missing = false; // in records of older versions, and at the end of their text: keeps its value
    std::string otherwise = {};  // the word for no
    const char* lead = nullptr;  // a word of the text before its own
    const char* line = nullptr;  // the keyword of a further line of the text, where it stands
    const char* name = nullptr;  // in lists of scripts, where the text has no word for it

    ScriptSetting FirstInText() const;
    ScriptSetting LastInText() const;
    ScriptSetting MayBeMissing() const;
    ScriptSetting After(const char* word) const;
    ScriptSetting OnLine(const char* keyword) const;
    ScriptSetting Called(const char* name) const;
};

ScriptSetting short_setting(const char* keyword, int16_t& value, SettingLimits limits = {});
ScriptSetting long_setting(const char* keyword, int32_t& value, SettingLimits limits = {});
ScriptSetting fixed_setting(const char* keyword, Fixed& value, SettingLimits limits = {},
                            const char* format = "%8.5f"); // 16.16
ScriptSetting angle_setting(const char* keyword, Fixed& value, SettingLimits limits = {},
                            const char* format = "%7.2f"); // 16.16 radians, as text in degrees
ScriptSetting single_setting(const char* keyword, float& value, SettingLimits limits = {},
                             const char* format = "%8.5f");
ScriptSetting double_setting(const char* keyword, double& value, SettingLimits limits = {},
                             const char* format = "%8.5f");

// 0x00RRGGBB; its words are "red", "green" and "blue", each with the suffix.
ScriptSetting colour_setting(const char* suffix, uint32_t& value);

// Yes or no: the word stands at the end of the line, or not, wherever the record has it. `otherwise` stands there
// instead.
ScriptSetting word_setting(const char* word, int16_t& value, const char* otherwise = "");

// Things of one kind behind the settings of a command, as many as one of these tells. The text has a line for each.
struct SettingsList {
    const char* item = nullptr; // its first word
    const char* end = nullptr;  // the line behind the last one
    int most = 0;
    std::function<int()> count = {};
    std::function<std::vector<ScriptSetting>(int index)> settings_of = {}; // makes the item when it is new
};

// In all its modes. `settings` name the variables that `play_back` uses.
bool run_settings_command(const ScriptCall& call, const SettingsCommand& command, ScriptCommandProc proc,
                          const std::vector<ScriptSetting>& settings, const std::function<void()>& play_back,
                          const SettingsList& list = {});

void record_settings(const SettingsCommand& command, const std::vector<ScriptSetting>& settings,
                     const SettingsList& list = {});
std::string settings_text(const SettingsCommand& command,
                          const std::vector<ScriptSetting>& settings); // without its end
