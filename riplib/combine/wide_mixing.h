#pragma once

#include <cstdint>

// Mixes pixels of a layer at full opacity, as the plain loop does, but eight at once: most of the time that pictures
// with layers take to be drawn goes into this. Answers how many of them it has done; without such vectors, none.
int mix_eights(uint32_t* destination, const uint32_t* source, int count);
