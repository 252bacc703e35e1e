#pragma once

#include "tavolin/commands/command_row.h"
#include "tavolin/commands/rows/adjustments.h"
#include "tavolin/commands/state_texts.h"

// One file for each subject; see command_row.h.

inline constexpr int16_t no_number = no_command_number;

CommandRows file_commands();
CommandRows edit_commands();
CommandRows canvas_commands();
CommandRows layer_commands();
CommandRows effect_commands();
CommandRows tool_commands();
CommandRows colour_commands();
CommandRows material_commands();
CommandRows window_commands();
CommandRows help_commands();
CommandRows shortcut_commands(); // without a menu
