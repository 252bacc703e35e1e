#pragma once

#include "platform/drawing/bitmap.h"

// For pictures that come from strangers: a few bytes may stand for one that fills the memory.

// How many pixels a PNG, JPEG or BMP file will take, read from its first bytes; 0 for every other file.
int64_t encoded_pixel_count(std::span<const uint8_t> bytes);

// Null also when there are more pixels than the caller can use.
constexpr int64_t most_icon_pixels = 4'000'000; // of what is shown small, far above any that somebody made for it
std::unique_ptr<NativeBitmap> decode_bitmap(std::span<const uint8_t> bytes, int64_t most_pixels);
std::unique_ptr<NativeBitmap> load_bitmap(const std::wstring& path, int64_t most_pixels);

std::vector<uint8_t> read_bitmap_file(const std::wstring& path); // as it is; empty for every other file
