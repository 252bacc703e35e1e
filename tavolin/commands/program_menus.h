#pragma once

// Builds the menu bar from its command bars. False when their files are missing or damaged.
bool setup_menus();
