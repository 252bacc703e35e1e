#pragma once

#include "tavolin/scripts/stored_script.h"

#include <optional>
#include <string>

// Asks for the name of a script: one that the place can keep, and not that of another script there unless the painter
// wants to replace it, which is left to the caller. Nothing: cancelled.
std::optional<std::string> ask_script_name(const std::string& proposed,
                                           const ScriptPlace& place = current_script_place());
// Tells the painter which pictures a recording brings: he may want to give it away.
std::optional<std::string> ask_recording_name(const ScriptPlace& place, const std::string& pictures);
std::optional<std::string> ask_look_name(const std::string& proposed);
