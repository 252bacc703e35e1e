#pragma once

#include "tavolin/scripts/script_commands.h"

struct BrushControl;

// The script command of one control. Playing sets it, as a painter would.
bool run_control_command(const ScriptCall& call, const BrushControl& control, ScriptCommandProc proc);
