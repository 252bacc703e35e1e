#include "tavolin/interface/value_commands.h"
#include "tavolin/upcalls/current_tool.h"

// Elements that bring a tool's first settings back; each tool has a command of its own for that.

namespace
{

void reset_tool(const palette_obj&)
{
    reset_current_tool();
}

const ValueCommands values = {{733, nullptr, reset_tool}, {734, nullptr, reset_tool}, {735, nullptr, reset_tool},
                              {736, nullptr, reset_tool}, {737, nullptr, reset_tool}, {738, nullptr, reset_tool}};

} // namespace
