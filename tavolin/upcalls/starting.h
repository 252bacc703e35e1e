#pragma once

// While the program starts.

bool start_up_in_progress(); // progress dialogs stay hidden
void close_splash_screen();
