#pragma once

#include "tavolin/commands/command_row.h"
#include "tavolin/document/canvas.h"
#include "tavolin/upcalls/current_tool.h"

// Changes the current document.
template <void (*change)(canvas&)>
void on_document()
{
    if (canvas* const document = current_document())
        change(*document);
}

// Chooses a tool.
template <ToolKind kind>
inline constexpr CommandAction tool = run<new_tool, kind>;
