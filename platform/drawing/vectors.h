#pragma once

// Marks a loop over a run of pixels. It is compiled for the vectors that every machine has and again for wider ones;
// the loader takes what the machine can do. The results are the same. All that the loop calls becomes part of it.
#if defined(__x86_64__) && !defined(__SANITIZE_THREAD__) && !defined(__SANITIZE_ADDRESS__)
#define FOR_WIDE_VECTORS gnu::flatten, gnu::target_clones("avx2", "default")
#define FOR_WIDEST_VECTORS gnu::flatten, gnu::target_clones("arch=x86-64-v4", "avx2", "default") // 512 bits, too
#else
#define FOR_WIDE_VECTORS gnu::hot
#define FOR_WIDEST_VECTORS gnu::hot
#endif
