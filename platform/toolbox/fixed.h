#pragma once

#include "platform/toolbox/types.h"

// Fixed-point arithmetic. Results are the same bit by bit on every machine. What does not fit
// becomes 0x7FFFFFFF or 0x80000001, by the sign of the true result; a zero divisor counts as a
// result that does not fit. Units mix: Fixed by Fract with FracMul is Fixed, Fract by Fract with
// FixDiv is Fixed.

// Halves round up.
Fixed FixMul(Fixed a, Fixed b);
Fract FracMul(Fract a, Fract b);

// Halves round away from 0.
Fixed FixDiv(Fixed a, Fixed b);
Fixed FixRatio(int16_t a, int16_t b);
Fract FracDiv(Fract a, Fract b);

// Argument and result count as unsigned: 0x80000000 is 2.0.
Fract FracSqrt(Fract a);

// Any number of radians.
Fract FracCos(Fixed radians);
Fract FracSin(Fixed radians);

// The angle of the direction (x, y) in radians; x comes first. (0, 0) gives 0.
Fixed FixATan2(int32_t x, int32_t y);

// Any 16-bit value.
int16_t Random();
