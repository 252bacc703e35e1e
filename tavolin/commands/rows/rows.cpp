#include "tavolin/commands/rows/rows.h"

std::span<const CommandRows> command_rows()
{
    static const std::array all = {file_commands(),   edit_commands(), canvas_commands(),  layer_commands(),
                                   effect_commands(), tool_commands(), colour_commands(),  material_commands(),
                                   window_commands(), help_commands(), shortcut_commands()};
    return all;
}
