#include "tavolin/commands/shortcuts.h"

#include "platform/windows/command_key.h"
#include "tavolin/commands/command_items.h"
#include "tavolin/commands/command_table.h"

#include <algorithm>
#include <string_view>

namespace
{

constexpr ShortcutCode key_bits = 0xFFFF;

wchar_t typed_by(const EventRecord& event)
{
    return wchar_t(event.message >> 16);
}

// What a key counts as that has no command of its own; 0: nothing else.
ShortcutCode stand_in(const EventRecord& event)
{
    constexpr wchar_t small_without_dot = 0x131, capital_with_dot = 0x130; // Turkish has two letters I
    const wchar_t typed = typed_by(event);
    const char key = typed == small_without_dot || typed == capital_with_dot ? 'i' : command_key_of(event).digit;
    return key ? (shortcut_of_key(event) & ~key_bits) | ShortcutCode(key) : 0;
}

// By which the key's command is found; 0: it has none.
ShortcutCode used_shortcut(const EventRecord& event)
{
    const ShortcutCode code = shortcut_of_key(event), sign = code & key_bits;
    const bool is_letter = sign >= 'a' && sign <= 'z';
    const bool may_need_shift = sign > ' ' && sign < 0x7F && !is_letter;
    for (const ShortcutCode used : {code, stand_in(event), may_need_shift ? code & ~shortcut_shift : 0})
        if (!get_shortcut_command(used).empty())
            return used;
    return 0;
}

} // namespace

std::string command_of_key(const EventRecord& event)
{
    const ShortcutCode used = used_shortcut(event);
    return used ? get_shortcut_command(used) : std::string();
}

ShortcutCode shortcut_to_give(const EventRecord& event)
{
    const ShortcutCode code = shortcut_of_key(event), sign = code & key_bits;
    if (sign >= '0' && sign <= '9') // also behind Shift, where the key alone may have another command
        return code;
    if (const ShortcutCode used = used_shortcut(event))
        return used;
    if (command_key_of(event).character || typed_by(event) < 0x7F)
        return code;
    if (const ShortcutCode other = stand_in(event))
        return other;
    return sign == '?' ? 0 : code; // all letters that codes lack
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
