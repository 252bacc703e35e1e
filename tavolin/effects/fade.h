#pragma once

#include <cstdint>

// Takes back a part of the last change. Undo still returns to what was there before that change.

bool can_fade(); // it only painted
void fade_last_change(int16_t percent);
void fade_command(); // asks how much of it
