#include "tavolin/commands/value_commands.h"

#include "tavolin/commands/command_scope.h"
#include "tavolin/document/layer_options.h"
#include "tavolin/interface/palette_object.h"
#include "tavolin/selection/layer_picking.h"

#include <algorithm>
#include <iterator>

namespace
{

struct ValueCommand {
    int number;
    void (*set_state)(bool on);
};
constexpr ValueCommand value_commands[] = {
    {522, [](bool on) { auto_select_layer() = on; }},
    {573, set_pick_up_underlying_color},
    {575, set_preserve_transparency},
};

} // namespace

bool is_value_command(int number)
{
    return std::ranges::find(value_commands, number, &ValueCommand::number) != std::end(value_commands);
}

void run_value_command(int number, palette_obj* sender)
{
    const auto command = std::ranges::find(value_commands, number, &ValueCommand::number);
    if (command == std::end(value_commands) || !sender || !sender->HasStateValue() || !CommandScope::Enter(number))
        return;
    command->set_state(sender->GetState());
    CommandScope::Leave();
}
