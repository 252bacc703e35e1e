#include "tavolin/upcalls/last_effects.h"

#include "tavolin/commands/command_table.h"
#include "tavolin/scripts/script_playback.h"

#include <array>
#include <utility>

namespace
{

std::array<std::string, 2>& effects()
{
    static std::array<std::string, 2> keys;
    return keys;
}

} // namespace

void store_last_effect(const std::string& key)
{
    auto& [last, second_last] = effects();
    if (key.empty() || key == last || is_script_playing()) // whose effects are not the painter's last
        return;
    second_last = std::exchange(last, key);
}

const std::string& last_effect()
{
    return effects()[0];
}

const std::string& second_last_effect()
{
    return effects()[1];
}

void repeat_last_effect()
{
    ExecuteCommandByKey(std::string(last_effect()));
}

void repeat_second_last_effect()
{
    ExecuteCommandByKey(std::string(second_last_effect()));
}
