#include "tavolin/commands/value_commands.h"

#include "tavolin/interface/object_registry.h"
#include "tavolin/interface/value_commands.h"
#include "tavolin/upcalls/command_scope.h"

namespace
{

bool holds_value_for(const ValueSetter& setter, const palette_obj* sender)
{
    return !setter.holds_value || (sender && (sender->*setter.holds_value)());
}

} // namespace

bool run_value_command(int number, const palette_obj* sender)
{
    const palette_obj nobody;
    const ValueSetter* const command = find_value_command(number);
    if (!command)
        return false;
    if (!holds_value_for(*command, sender))
        return true;
    if (const AgreedCommand agreed(number); agreed)
        command->set(sender ? *sender : nobody);
    return true;
}

void take_value_of(const palette_obj& sender)
{
    const ValueSetter* const value = find_object_value(sender.ObjectId());
    if (!value)
        take_value_in_palette(sender.ObjectId(), sender);
    else if (holds_value_for(*value, &sender))
        value->set(sender);
}
