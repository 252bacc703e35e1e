#pragma once

#include <cstdint>

class palette_obj;

// Commands that take their value from the object that sends them. False: there is none of that number.
bool run_value_command(int number, const palette_obj* sender);

// Objects that show a value of the brush need no command: what they hold becomes the value.
void take_value_of(const palette_obj& sender);
