#pragma once

#include "tavolin/interface/object_registry.h"

#include <initializer_list>
#include <span>

// What a value that somebody sets in an interface object changes. Each subject registers its own, with static objects
// like those of script commands.

struct ValueSetter {
    int number;                               // of the command, or of the object
    bool (palette_obj::*holds_value)() const; // null: it needs none
    void (*set)(const palette_obj& sender);
};

inline constexpr auto holds_fixed = &palette_obj::HasFixedValue;
inline constexpr auto holds_short = &palette_obj::HasShortValue;
inline constexpr auto holds_state = &palette_obj::HasStateValue;

// For commands that do what a palette does when the painter sets one of its objects.
template <int16_t object>
void set_in_palette(const palette_obj& sender)
{
    take_value_in_palette(object, sender);
}

struct ValueCommands { // by the number of a command
    ValueCommands(std::initializer_list<ValueSetter> setters);
};
struct ObjectValues { // by the number of the object that shows the value
    ObjectValues(std::initializer_list<ValueSetter> setters);
    explicit ObjectValues(std::span<const ValueSetter> setters);
};

const ValueSetter* find_value_command(int number); // null: none
const ValueSetter* find_object_value(int16_t object);
