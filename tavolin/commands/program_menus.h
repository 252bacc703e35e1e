#pragma once

// Builds the menu bar from its command bars.
void setup_menus();
