#pragma once

// What scripts tell about patterns, apart from how they are made.

void record_pattern_change();
void record_whole_pattern(); // with its size and how its tiles lie; it becomes the clone source where that is played
void record_pattern_check_out();
