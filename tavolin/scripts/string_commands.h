#pragma once

#include "tavolin/scripts/script_commands.h"

#include <functional>
#include <string>

// Script commands that carry one name, on their line.
struct NameScriptCommand {
    const char* keyword;
    uint16_t opcode;
    uint16_t needs = ScriptNeeds::Nothing;
};

// In all its modes. False from `play_back` ends the playback. To record it: record_script_pstring.
bool run_name_script_command(const ScriptCall& call, const NameScriptCommand& command, ScriptCommandProc proc,
                             const std::function<bool(const std::string& name)>& play_back);

// Script commands that carry one long text. It follows its line in pieces.
struct TextScriptCommand {
    const char* keyword;
    uint16_t opcode;
    const char* option = nullptr; // a word that the line may have; the record tells it in its header
};

// False from `play_back` ends the playback.
using TextPlayback = std::function<bool(const std::string& text, bool option)>;
bool run_text_script_command(const ScriptCall& call, const TextScriptCommand& command, ScriptCommandProc proc,
                             const TextPlayback& play_back);
void record_script_long_text(const TextScriptCommand& command, const std::string& text, bool option);

// The pieces alone, for records that have other values too.
void print_script_pieces(const std::string& text);
bool parse_script_pieces(ScriptTextCursor& text, int32_t size, std::string& pieces);
