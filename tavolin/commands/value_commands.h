#pragma once

class palette_obj;

// Commands that take their value from the object that sends them.
bool is_value_command(int number);

// Does nothing when the sender holds no value of the kind.
void run_value_command(int number, palette_obj* sender);
