#pragma once

#include <cstdint>

// Makes a script wait when it is played; seconds.
void record_script_delay(int16_t seconds);
