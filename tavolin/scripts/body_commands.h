#pragma once

#include "tavolin/scripts/script_commands.h"

#include <functional>
#include <span>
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

// The same for what has no name: settings that a command works with, though its own record has no room for them. They
// are told ahead of it. Older programs pass over them.
struct BytesScriptCommand {
    const char* keyword;
    uint16_t control;
    int32_t most; // bytes; an odd count gets another one
};
bool run_bytes_script_command(const ScriptCall& call, const BytesScriptCommand& command, ScriptCommandProc proc,
                              const std::function<void(std::span<const uint8_t> bytes)>& play_back);
void tell_script_bytes(const BytesScriptCommand& command, std::span<const uint8_t> bytes); // where it isn't known yet
void forget_told_bytes(const BytesScriptCommand& command); // the script makes others by itself
