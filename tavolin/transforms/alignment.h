#pragma once

#include <cstdint>

// How the selected layers come to stand within the rectangle around all of them; stored numbers.
enum class AlignTo : int16_t { Start = 0, Middle = 1, End = 2, Nothing = 3 };

// Also records it in scripts.
void align_selected_layers(AlignTo horizontal, AlignTo vertical);

// Menu command: asks how.
void align_command();
