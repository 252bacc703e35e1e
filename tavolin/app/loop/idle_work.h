#pragma once

#include <cstdint>

// Work for moments in which the user does nothing. Each call does one piece; true: there may be more. The user's last
// action is told by its time, in ticks.
bool do_background_work(uint32_t last_action);
