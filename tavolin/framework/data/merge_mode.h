#pragma once

#include <cstdint>

// The source "current-merge-mode" names the method by which the current layer lies on what is below it, such as
// "alg_multiply"; another name changes the layer. Start-up step.
void create_merge_mode_source();

// What the layer has, by the numbers of the compositing methods. Methods without a name show as "alg_opacity".
void set_merge_mode_name(int16_t method);
