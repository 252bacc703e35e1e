#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>

// The dialog in which any colour can be chosen, 0x00RRGGBB. False, and no change, when it is cancelled.
bool pick_color_dialog(uint32_t initial, uint32_t& chosen, ConstPascal prompt = nullptr, Point where = {});

// The same for the painter's own colours; the one that was changed becomes the selected one.
void choose_main_color();
void choose_additional_color();
