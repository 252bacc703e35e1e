#pragma once

#include <cstdint>

// Scratch memory of the threads that composite and write rows. Each thread uses only its own. Growing gives every
// thread a new block, so it happens outside parallel loops.

// The number of threads, fixed when it is first asked for.
int scratch_thread_count();

// Four rows of 32-bit words for each thread. False, and no rows at all, when memory runs out.
bool ensure_thread_row_buffers(int capacity);
int thread_row_buffer_capacity();
uint32_t* thread_row_buffer0();
uint32_t* thread_row_buffer1();
uint32_t* thread_row_buffer2();
uint32_t* thread_row_buffer3();

// Work tiles for each thread: reduced pixels and their masks, paint that is still wet, and a band of the view. They
// are taken from the tile pool, and false means that it has none left.
bool ensure_thread_tiles();
void release_thread_tiles();
enum class ThreadTile { ReducedPixels, ReducedMask, Wet, MarkerWet, Band };
uint32_t* thread_tile(ThreadTile which);

// Start-up step, and its counterpart at the end.
bool init_thread_band_buffers();
void free_view_scratch();

// Lets the picture library write tiles out until the memory that it wants is free.
bool free_memory_to_desired_level();
void show_memory_info();
