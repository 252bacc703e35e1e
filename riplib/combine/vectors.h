#pragma once

// Marks a loop over a run of pixels. It is compiled twice, for the vectors that every machine has and for wider ones;
// the loader takes what the machine can do. The results are the same. All that the loop calls becomes part of it.
#if defined(__x86_64__) && !defined(__SANITIZE_THREAD__) && !defined(__SANITIZE_ADDRESS__)
#define FOR_WIDE_VECTORS gnu::flatten, gnu::target_clones("avx2", "default")
#else
#define FOR_WIDE_VECTORS gnu::hot
#endif
