#pragma once

#include <cstdint>

// Work rows of the liquid ink renderer; each thread has its own.
float* liquid_ink_thread_buffer_1();
uint32_t* liquid_ink_thread_buffer_2();
uint32_t* liquid_ink_thread_buffer_3();
uint32_t* liquid_ink_thread_buffer_4();
int liquid_ink_buffer_width();  // entries of the first three
int liquid_ink_buffer_stride(); // entries of the fourth
