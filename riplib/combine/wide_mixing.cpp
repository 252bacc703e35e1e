#include "riplib/combine/wide_mixing.h"

#if defined(__x86_64__)

#include <immintrin.h>

namespace
{

// The compiler takes products of 32 bits, three for each pixel. Numbers of 16 bits hold two channels side by side, and
// the processor rounds their products itself. It rounds halves up, where channels on their way from below to above
// round them down: so the way is taken backwards, and taken off.
[[gnu::target("avx2")]] inline __m256i mixed(__m256i below, __m256i above, __m256i weight)
{
    return _mm256_sub_epi16(below, _mm256_mulhrs_epi16(_mm256_sub_epi16(below, above), weight));
}

[[gnu::target("avx2")]] int mix(uint32_t* destination, const uint32_t* source, int count)
{
    const __m256i red_and_blue = _mm256_set1_epi32(0x00FF00FF), byte = _mm256_set1_epi32(0xFF);
    const __m256i top = _mm256_set1_epi32(int(0xFF000000));
    int i = 0;
    for (; i + 8 <= count; i += 8) {
        auto* const place = reinterpret_cast<__m256i*>(destination + i);
        const __m256i below = _mm256_loadu_si256(place);
        const __m256i above = _mm256_loadu_si256(reinterpret_cast<const __m256i*>(source + i));
        const __m256i opacity = _mm256_sub_epi32(byte, _mm256_srli_epi32(above, 24));
        const __m256i weight = _mm256_srli_epi32(_mm256_or_si256(opacity, _mm256_slli_epi32(opacity, 8)), 1);
        const __m256i ends = mixed(_mm256_and_si256(below, red_and_blue), _mm256_and_si256(above, red_and_blue),
                                   _mm256_or_si256(weight, _mm256_slli_epi32(weight, 16)));
        const __m256i green = mixed(_mm256_and_si256(_mm256_srli_epi32(below, 8), byte),
                                    _mm256_and_si256(_mm256_srli_epi32(above, 8), byte), weight);
        _mm256_storeu_si256(
            place, _mm256_or_si256(_mm256_and_si256(below, top), _mm256_or_si256(ends, _mm256_slli_epi32(green, 8))));
    }
    return i;
}

} // namespace

int mix_eights(uint32_t* destination, const uint32_t* source, int count)
{
    static const bool has_vectors = __builtin_cpu_supports("avx2");
    return has_vectors ? mix(destination, source, count) : 0;
}

#else

int mix_eights(uint32_t*, const uint32_t*, int)
{
    return 0;
}

#endif
