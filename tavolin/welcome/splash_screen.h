#pragma once

#include <string>

#include "tavolin/upcalls/starting.h"

// The picture that stands on the screen while the program starts, with a line or two about what it does. Nothing
// happens without the picture, or in chromeless mode.

void splash_open(bool edition = false);                                         // with the pictures of the edition
void splash_set_messages(const std::wstring& major, const std::wstring& minor); // an empty one keeps what is shown
