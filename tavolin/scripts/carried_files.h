#pragma once

#include "tavolin/scripts/script_commands.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>

struct ScriptSession;

// A picture that a script works with may be missing where it plays, or be another one. So recordings bring it: ahead of
// the first record that names it, and again once another one has its name.

inline constexpr uint16_t carried_file_control = 254; // of the records that bring it, part by part

// What is no file has a name that begins with one of these.
namespace brought_as
{
inline constexpr char document[] = "open picture: ", file_of_document[] = "open file: ", group[] = "group ",
                      copy[] = "copy", layer[] = "layer", // these by their bytes
    profile[] = "color profile ";
}

// A picture file. Only the painter's own recordings bring files; those that the program keeps are played where it lies.
void carry_file(const std::string& path);
std::optional<std::string> bytes_to_carry(const std::string& path); // nothing: it is missing, or too large

// What no file holds. False: the script has no room for it.
bool has_room_for(ScriptSession& session, int64_t size); // in bytes; those that the program keeps take less
bool carry_bytes(ScriptSession& session, const std::string& name, const std::string& bytes);

// A name that is always the same for the same bytes.
std::string name_of_bytes(const std::string& kind, std::span<const uint8_t> bytes);
std::string name_of_bytes(const std::string& kind, const std::string& bytes);

// Whole, and of the script that plays; null: it has not brought it.
std::shared_ptr<const std::string> brought_file(const std::string& name);

// Commands that name what was brought, and may tell a yes or no: KEYWORD "NAME" FLAG 1
struct BroughtCommand {
    const char* keyword;
    uint16_t control;
    const char* flag; // null: none
};
void put_brought(ScriptSession& session, const BroughtCommand& command, const std::string& name, bool flag);

// In all its modes.
bool run_brought_command(const ScriptCall& call, const BroughtCommand& command, ScriptCommandProc proc,
                         const std::function<bool(const std::string& name, bool flag)>& play_back);

// --- For whatever scripts bring

bool brings_what_it_uses(const ScriptSession& session); // the painter's own recording
bool is_kept_state(const ScriptSession& session);       // the program's, to bring it back after a script
uint32_t mark_of_bytes(std::span<const uint8_t> bytes);
bool lacks_bytes(ScriptSession& session, const std::string& key, uint32_t mark); // and has them from now on
