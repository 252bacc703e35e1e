#pragma once

#include "tavolin/commands/command_row.h"
#include "tavolin/upcalls/current_tool.h"

// Chooses a tool.
template <ToolKind kind>
inline constexpr CommandAction tool = run<new_tool, kind>;
