#pragma once

#include <cstdint>

// How something newly selected joins what is selected already; the same for the values of channels. Stored numbers.
enum class SelectionMode : int16_t { Replace = 0, Add = 1, Subtract = 2, Intersect = 3 };
