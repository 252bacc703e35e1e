#pragma once

#include "tavolin/scripts/body_commands.h"

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

// Script commands that choose an item of a library: a word, the name of the library's file, that of the item.
struct LibraryItemCommand {
    const char* keyword;
    uint16_t opcode;
};

// Of those that carry the item.
inline BodyScriptCommand body_command_of(const LibraryItemCommand& command)
{
    return {command.keyword, command.opcode, 2};
}

struct LibraryItemNames {
    std::string library, item;
};

// In all its modes.
bool run_library_item_command(const ScriptCall& call, const LibraryItemCommand& command, ScriptCommandProc proc,
                              const std::function<bool(const LibraryItemNames& names)>& play_back);

void record_library_item(const LibraryItemCommand& command, const LibraryItemNames& names);
void session_put_library_item(ScriptSession& session, const LibraryItemCommand& command, const LibraryItemNames& names);

// And those that carry an item with them, for libraries that lack it: its bytes follow in lines of their own.
using PlayLibraryBody = std::function<bool(const LibraryItemNames& names, const std::vector<uint8_t>& body)>;
bool run_library_body_command(const ScriptCall& call, const LibraryItemCommand& command, ScriptCommandProc proc,
                              const PlayLibraryBody& play_back);

void record_library_body(const LibraryItemCommand& command, const LibraryItemNames& names,
                         const std::vector<uint8_t>& body); // too large ones are left out

// Controls that tell at which size an item is used.
struct MaterialScaleCommand {
    const char* keyword;
    uint16_t control;
};
bool run_material_scale_command(const ScriptCall& call, const MaterialScaleCommand& command, ScriptCommandProc proc,
                                const std::function<void(Fixed scale)>& play_back);
