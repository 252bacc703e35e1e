#pragma once

#include <cstdint>

// Reads the image that the current variant's dab was captured as; without one the dab is empty.
void load_current_dab_image();

// The image, for brushes that paint with one; else null.
const uint8_t* captured_dab_in_use();
