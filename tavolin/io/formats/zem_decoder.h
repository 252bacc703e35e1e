#pragma once

#include <cstdint>

// The decoder of ZEM pictures, a library from outside: a file of this name in one of the folders "Plug-ins". Its
// functions are found by their names; nothing is linked with them. Paths are UTF-8. All answer 0 when it went well.

inline constexpr char zem_library_name[] = "ZEMFormatSDK.so";

extern "C" {

// `is_deep`: two bytes a colour, not one; `in_centimetres`: the resolution, not in inches. A row takes `row_bytes`.
// What the two last numbers of this and the second one of the next function mean is the decoder's own.
int32_t GetZEMFileAPIInfo(const char* path, int32_t* width, int32_t* height, int32_t* unused, uint8_t* is_deep,
                          double* resolution, uint8_t* in_centimetres, int32_t one, int32_t* row_bytes, int32_t zero);

// The length of rows may change with the start.
int32_t StartDecodeZEMCompositeRows(const char* path, int32_t one, void** decoder, int32_t* row_bytes,
                                    int32_t row_bytes_before);
int32_t StopDecodeZEMCompositeRows(void* decoder);

// From the top down: blue, green, red and an unused one, each a byte or, in deep pictures, two with the lower first.
// `rows` is 0 where none came.
int32_t GetNextZEMCompositeRows(void* decoder, void* row, int32_t* rows);

} // extern "C"
