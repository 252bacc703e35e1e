#pragma once

// What scripts tell about patterns, apart from how they are made.

void record_pattern_change();
void record_pattern_check_out();
