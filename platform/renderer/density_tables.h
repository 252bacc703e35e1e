#pragma once

#include <cstdint>

// Paint mixes like ink: channel values are turned into optical densities, added, and turned back. Both tables
// live as long as the process.

inline constexpr int density_table_size = 10000;

const int16_t* getAbsorptionTable(); // the density of each of the 256 channel values
const uint8_t* getDensityTable();    // the channel value of each density; room for any sum of two
