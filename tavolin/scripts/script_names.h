#pragma once

#include <optional>
#include <string>

// Asks for the name of a script: at most 31 characters, and not that of another script unless the painter wants to
// replace it, which is left to the caller. Nothing: cancelled.
std::optional<std::string> ask_script_name(const std::string& proposed);
std::optional<std::string> ask_look_name(const std::string& proposed);
