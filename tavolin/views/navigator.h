#pragma once

// A small picture of the whole document: what the window shows is framed, and follows the pointer. A click beside it
// closes it.
void show_navigator();
void close_navigator(); // its document goes to the back
