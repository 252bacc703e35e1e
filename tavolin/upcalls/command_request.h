#pragma once

#include "platform/toolbox/events.h"

#include <cstdint>
#include <string>

struct CommandItem;

// How a command was called, or which menu item is to be brought up to date. A shortcut brings its key event, a menu its
// item.
struct CommandRequest {
    bool perform = true;
    int16_t menu_id = 0;
    int16_t item = 0; // from 1
    const CommandItem* command = nullptr;
    uint16_t modifiers = 0; // EventModifier bits
    EventRecord key = {};

    bool IsRepeatedKey() const { return key.what == autoKey; }
};

// Runs the command of a key, such as "MenuFile|Save". False for one that nobody knows, that is greyed or that its tool
// refuses.
bool ExecuteCommandByKey(const std::string& key, CommandRequest request = {});
