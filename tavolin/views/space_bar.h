#pragma once

struct DocMouseEvent;

// While the space bar is held, the hand takes the place of the current tool.
bool space_bar_is_down();
void follow_space_bar();
void end_hand_of_space_bar(); // once it is up, wherever the pointer is
