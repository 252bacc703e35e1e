#pragma once

#include "tavolin/scripts/script_commands.h"

#include <functional>
#include <string>
#include <vector>

// Script commands that carry an item of a library whole, for whoever plays them without having it: some names, then the
// item's bytes with high bytes first.

struct BodyScriptCommand {
    const char* keyword;
    uint16_t opcode;
    size_t name_count;
    uint16_t needs = ScriptNeeds::Nothing;
};

struct ScriptBody {
    std::vector<std::string> names;
    std::vector<uint8_t> bytes; // an odd count gets another byte

    static constexpr int32_t largest = 0xFFFFFF - 1024; // records have room for no more
};

// In all its modes. False from `play_back` ends the playback.
using BodyPlayback = std::function<bool(const ScriptBody& body)>;
bool run_body_script_command(const ScriptCall& call, const BodyScriptCommand& command, ScriptCommandProc proc,
                             const BodyPlayback& play_back);
// Not one that is too large.
void record_script_body(const BodyScriptCommand& command, const ScriptBody& body);
void session_put_body(ScriptSession& session, const BodyScriptCommand& command, const ScriptBody& body);
