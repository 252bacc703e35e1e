#pragma once

#include "tavolin/effects/vintrel/vintrel_program.h"

#include <cstddef>
#include <cstdint>

// What the operators of a program do to rows of 4.12 values.

// `operands` are as many rows as the operator takes; the result may be none of them.
void vintrel_compute(VintrelOperator operation, const int16_t* const* operands, int16_t* result, size_t count);
