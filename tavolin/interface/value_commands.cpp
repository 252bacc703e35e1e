#include "tavolin/interface/value_commands.h"

#include <map>

namespace
{

using Setters = std::map<int, ValueSetter>;

Setters& commands()
{
    static Setters setters;
    return setters;
}

Setters& values()
{
    static Setters setters;
    return setters;
}

void add(Setters& known, std::span<const ValueSetter> added)
{
    for (const ValueSetter& setter : added)
        known.emplace(setter.number, setter);
}

const ValueSetter* find(const Setters& setters, int number)
{
    const auto found = setters.find(number);
    return found == setters.end() ? nullptr : &found->second;
}

} // namespace

ValueCommands::ValueCommands(std::initializer_list<ValueSetter> setters)
{
    add(commands(), {setters.begin(), setters.size()});
}

ObjectValues::ObjectValues(std::initializer_list<ValueSetter> setters)
{
    add(values(), {setters.begin(), setters.size()});
}

ObjectValues::ObjectValues(std::span<const ValueSetter> setters)
{
    add(values(), setters);
}

const ValueSetter* find_value_command(int number)
{
    return find(commands(), number);
}

const ValueSetter* find_object_value(int16_t object)
{
    return find(values(), object);
}
