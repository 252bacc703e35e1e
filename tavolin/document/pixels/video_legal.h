#pragma once

#include <cstdint>

// Keeps colours within what a television signal can carry.

enum class VideoSystem { Ntsc = 1, Pal = 2 };

bool video_legal_alloc_tables(); // false when memory runs out
int16_t video_legal_build_tables(VideoSystem system);
void video_legal_free_tables();
void video_legal_limit_row(const uint32_t* source, uint32_t* destination, int count);

uint16_t integer_sqrt(int32_t x);
