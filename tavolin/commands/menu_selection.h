#pragma once

#include <cstdint>

// Runs what MenuSelect or a pop-up answered: the item's command, by the key that it carries.
void do_dynamic_menu_hit(int32_t selection, uint16_t modifiers);
