#pragma once

// Long operations ask whether the user presses Escape, or Ctrl with ".". Once true it stays true until it is cleared,
// as every long operation does before it begins.
bool user_abort_pressed();
void clear_user_abort();
