#pragma once

#include "tavolin/upcalls/current_tool.h"

struct DocMouseEvent;

// While the space bar is held, the hand takes the place of the current tool.
void follow_space_bar();
void end_hand_of_space_bar(); // once it is up, wherever the pointer is
