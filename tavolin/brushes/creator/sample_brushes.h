#pragma once

#include "bristlon/host/brush_variant.h"

#include <random>

// Brushes that nobody made yet. What kind of brush it is (its dabs, method and strokes) decides what its numbers mean,
// so kinds are never mixed.

// Every number moves within the range of its slider, at most by that part of it.
BrushVariant brush_by_chance(const BrushVariant& brush, float strength, std::minstd_rand& chance);

// A step from one brush to another: 0 is the first, 1 the second. Kinds change in the middle.
BrushVariant brush_between(const BrushVariant& first, const BrushVariant& second, float part);
constexpr bool is_nearer_to_second(float part)
{
    return part >= 0.5f;
}
