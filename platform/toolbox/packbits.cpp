#include "platform/toolbox/memory.h"

#include <algorithm>
#include <cstring>

namespace
{

constexpr int kLongestRun = 128;

int equal_bytes(const uint8_t* at, const uint8_t* end)
{
    const uint8_t* last = std::min(end, at + kLongestRun);
    return int(std::find_if(at + 1, last, [first = *at](uint8_t byte) { return byte != first; }) - at);
}

} // namespace

// Each packet begins with a signed count byte n: n + 1 bytes follow as they are, or one byte that
// stands for 1 - n of them. A run of three is the shortest that pays.
void PackBits(const uint8_t*& from, uint8_t*& to, int32_t count)
{
    const uint8_t* const end = from + std::max(count, 0);
    while (from < end) {
        const int run = equal_bytes(from, end);
        if (run >= 3) {
            *to++ = uint8_t(1 - run);
            *to++ = *from;
            from += run;
            continue;
        }
        const uint8_t* stop = from;
        while (stop < end && stop - from < kLongestRun &&
               (end - stop < 3 || equal_bytes(stop, std::min(end, stop + 3)) < 3))
            ++stop;
        *to++ = uint8_t(stop - from - 1);
        to = std::copy(from, stop, to);
        from = stop;
    }
}

bool UnpackBits(const uint8_t*& from, const uint8_t* end, uint8_t*& to, int32_t count)
{
    uint8_t* const full = to + std::max(count, 0);
    while (to < full) {
        if (from >= end)
            return false;
        const int packet = int8_t(*from);
        if (packet == -128) { // stands for nothing
            ++from;
            continue;
        }
        const bool repeated = packet < 0;
        const int length = repeated ? 1 - packet : packet + 1;
        const int stored = repeated ? 1 : length;
        if (end - from - 1 < stored || full - to < length)
            return false;
        if (repeated)
            std::memset(to, from[1], size_t(length));
        else
            std::memcpy(to, from + 1, size_t(length));
        from += 1 + stored;
        to += length;
    }
    return true;
}
