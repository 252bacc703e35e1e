#pragma once

#include "platform/media/movies.h"

#include <string>

// Frames as movies of both types hold them: each one a JPEG picture of its own.

bool decode_jpeg_frame(const std::vector<uint8_t>& bytes, MovieFrame& frame);      // whose size is given
std::string encode_jpeg_frame(const uint8_t* rows, int32_t width, int32_t height); // empty: failed
