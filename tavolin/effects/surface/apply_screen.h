#pragma once

// Menu command: three flat colours in place of all others, divided by brightness and by a screen over it.
void apply_screen_command();
