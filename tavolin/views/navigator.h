#pragma once

// A small picture of the whole document: what the window shows is framed, and follows the pointer. A click beside it
// closes it, and so do Escape, dialogs and other programs.
void show_navigator();
bool close_navigator(); // false: none was open
