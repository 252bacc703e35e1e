#include "tavolin/commands/shortcuts.h"

#include "platform/windows/command_key.h"
#include "tavolin/commands/command_items.h"
#include "tavolin/commands/command_table.h"

#include <algorithm>
#include <string_view>

std::string command_of_key(const EventRecord& event)
{
    constexpr ShortcutCode key = 0xFFFF;
    const ShortcutCode code = shortcut_of_key(event), sign = code & key;
    std::string command = get_shortcut_command(code);
    if (const char digit = command_key_of(event).digit; command.empty() && digit)
        command = get_shortcut_command((code & ~key) | ShortcutCode(digit));
    const bool is_letter = sign >= 'a' && sign <= 'z';
    if (command.empty() && sign > ' ' && sign < 0x7F && !is_letter)
        command = get_shortcut_command(code & ~shortcut_shift);
    return command;
}

namespace
{

// Whoever holds the key of such a command wants more of it. All others run once.
bool goes_by_steps(std::string_view command)
{
    constexpr std::string_view steps[] = {"|Undo",  "|Redo",      "|Zoom_In",   "|Zoom_Out",  "|Nudge_",
                                          "|Move_", "|Increase_", "|Decrease_", "|Previous_", "|Next_"};
    return std::ranges::any_of(steps, [command](std::string_view step) { return command.find(step) != command.npos; });
}

} // namespace

bool run_shortcut(const EventRecord& event)
{
    const std::string key = command_of_key(event);
    if (key.empty())
        return false;
    if (event.what == autoKey && !goes_by_steps(key))
        return true;
    CommandRequest request;
    request.command = find_command_item(key);
    request.key = event;
    return ExecuteCommandByKey(key, request);
}
