#pragma once

#include <cstdint>
#include <istream>

// What can be told about a native document without reading it. Its records start with a header of 64 bytes
// and are big-endian.

inline constexpr int riff_header_size = 64;

// The picture's size from the first record; false, and nothing set, when the stream is no document.
bool riffOpenFile(std::istream& stream, int16_t* height, int16_t* width);

// Between the file's byte order and the machine's, in either direction.
void riffByteSwapHeader(void* header);

// The preview picture (a rectangle, then its pixels) from the file's byte order to the machine's.
void riffByteSwapPixMap(void* data, int32_t size);

// In pixels per inch, from a header in the machine's byte order.
double getPictureResolution(const void* header);
