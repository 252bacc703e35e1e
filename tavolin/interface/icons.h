#pragma once

#include "platform/drawing/graphics.h"

enum class IconLook : uint8_t { Plain, OnAccent, Disabled };

// Draws one of the interface's icons in the middle of a place; nothing when there is none of that name.
void draw_icon(Graphics& graphics, const char* name, const RECT& place, IconLook look = IconLook::Plain);
