#pragma once

#include "platform/toolbox/types.h"

#include <cstdint>

class palette_obj;

enum CommandModifier : uint16_t { kCommandWithCtrl = 0x0100, kCommandWithShift = 0x0200, kCommandWithAlt = 0x0800 };

// Runs the command of a name. One that takes a value reads it from the object that sends it; the sender may be null.
void DoMenuCommand(ConstPascal name, palette_obj* sender, int32_t unused, uint16_t modifiers);
