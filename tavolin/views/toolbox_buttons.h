#pragma once

#include "platform/toolbox/types.h"
#include "tavolin/upcalls/current_tool.h"

#include <cstdint>
#include <string>

// What the buttons of the toolbox do beyond choosing a tool. They are numbered from 0 (ToolKind from 1); a brush
// creator pad has seven buttons of its own.

// The names by which layouts know tools. Without one: 0, and an empty name.
int16_t tool_index_by_name(const std::wstring& name);
std::wstring tool_name_by_index(int16_t button);

// A double click is the short way to what a tool is mostly used for, such as showing the whole picture.
void tool_double_click(ToolKind kind);
void create_double_click_responders(); // start-up step: for the layouts that name them
