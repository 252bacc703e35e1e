#pragma once

#include "platform/windows/handles.h"

#include <map>
#include <vector>

// Ids and states of items; texts and looks belong to the toolbox.
class NativeMenu
{
public:
    std::vector<UINT> items;
    std::map<UINT, UINT> states; // MF_
};

struct AcceleratorKey {
    uint8_t modifiers; // ACCEL_
    int key;           // VK_
    uint16_t command;
};

class AcceleratorTable
{
public:
    std::vector<AcceleratorKey> keys;
};
