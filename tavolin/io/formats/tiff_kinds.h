#pragma once

#include "tavolin/io/formats/tiff_directory.h"

#include <cstdint>

// Which TIFF pictures can be read, and how.

// The message that says why a picture cannot be read; 0: it can.
int16_t tiff_obstacle(const TiffDirectory& picture);

// How many samples make a pixel's colour. One further sample is an alpha channel.
uint32_t tiff_colour_samples(const TiffDirectory& picture);
bool tiff_has_alpha(const TiffDirectory& picture);
