#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>

using Fingerprint = std::array<uint8_t, 16>;

// A digest of the MD5 family with turns of its own. Stored digests of content files were made with it: never change it.
class CacheDigest
{
public:
    void Update(const void* bytes, size_t count);
    Fingerprint Final(); // and starts anew

private:
    void Transform(const uint8_t* block);

    std::array<uint32_t, 4> m_state = kStart;
    uint64_t m_byte_count = 0;
    std::array<uint8_t, 64> m_waiting = {};

    static constexpr std::array<uint32_t, 4> kStart = {0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476};
};

struct FileFingerprint {
    // Nothing when the file cannot be opened. Of files above 512 KB only the first 1024 bytes count.
    static std::optional<Fingerprint> OfPath(const std::wstring& path);
    static Fingerprint OfMemory(const void* bytes, size_t count);
};
