#include "tavolin/commands/shortcuts.h"

#include "tavolin/commands/command_items.h"
#include "tavolin/commands/command_table.h"

bool run_shortcut(const EventRecord& event)
{
    const std::string key = get_shortcut_command(shortcut_of_key(event));
    if (key.empty())
        return false;
    CommandRequest request;
    request.command = find_command_item(key);
    request.key = event;
    return ExecuteCommandByKey(key, request);
}
