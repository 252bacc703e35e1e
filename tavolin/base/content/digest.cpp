#include "tavolin/base/content/digest.h"

#include "platform/toolbox/paths.h"
#include <bit>
#include <cmath>
#include <cstring>
#include <filesystem>
#include <fstream>

namespace
{

// How far each round turns its words; the content files' stored digests depend on these numbers.
constexpr int kTurns[4][4] = {{6, 11, 18, 23}, {7, 13, 16, 21}, {5, 10, 15, 22}, {4, 9, 17, 24}};

// The first 32 bits behind the point of |sin(i + 1)|.
const std::array<uint32_t, 64>& step_constants()
{
    static const std::array<uint32_t, 64> constants = [] {
        std::array<uint32_t, 64> values;
        for (size_t i = 0; i < values.size(); i++)
            values[i] = uint32_t(std::floor(std::abs(std::sin(double(i + 1))) * 4294967296.0));
        return values;
    }();
    return constants;
}

uint32_t little_endian(const uint8_t* at)
{
    return uint32_t(at[0]) | uint32_t(at[1]) << 8 | uint32_t(at[2]) << 16 | uint32_t(at[3]) << 24;
}

} // namespace

void CacheDigest::Transform(const uint8_t* block)
{
    auto [a, b, c, d] = m_state;
    for (uint32_t i = 0; i < 64; i++) {
        const uint32_t round = i / 16;
        const uint32_t mixed = round == 0   ? (b & c) | (~b & d)
                               : round == 1 ? (b & d) | (c & ~d)
                               : round == 2 ? b ^ c ^ d
                                            : c ^ (b | ~d);
        const uint32_t word = (round == 0 ? i : round == 1 ? 5 * i + 1 : round == 2 ? 3 * i + 5 : 7 * i) % 16;
        const uint32_t sum = a + mixed + step_constants()[i] + little_endian(block + word * 4);
        a = d;
        d = c;
        c = b;
        b += std::rotl(sum, kTurns[round][i % 4]);
    }
    m_state = {m_state[0] + a, m_state[1] + b, m_state[2] + c, m_state[3] + d};
}

void CacheDigest::Update(const void* bytes, size_t count)
{
    const uint8_t* from = static_cast<const uint8_t*>(bytes);
    while (count > 0) {
        const size_t filled = m_byte_count % m_waiting.size();
        const size_t taken = std::min(count, m_waiting.size() - filled);
        std::memcpy(m_waiting.data() + filled, from, taken);
        m_byte_count += taken;
        from += taken;
        count -= taken;
        if (filled + taken == m_waiting.size())
            Transform(m_waiting.data());
    }
}

Fingerprint CacheDigest::Final()
{
    const uint64_t bits = m_byte_count * 8;
    constexpr uint8_t kEnd[64] = {0x80};
    Update(kEnd, 1 + (119 - m_byte_count % 64) % 64);
    uint8_t length[8];
    for (int i = 0; i < 8; i++)
        length[i] = uint8_t(bits >> 8 * i);
    Update(length, sizeof length);

    Fingerprint digest;
    for (size_t i = 0; i < digest.size(); i++)
        digest[i] = uint8_t(m_state[i / 4] >> i % 4 * 8);
    *this = {};
    return digest;
}

std::optional<Fingerprint> FileFingerprint::OfPath(const std::wstring& path)
{
    constexpr std::streamoff kWhole = 512 * 1024;
    constexpr std::streamoff kStart = 1024;
    std::ifstream file(to_path(path), std::ios::binary | std::ios::ate);
    const std::streamoff size = file ? std::streamoff(file.tellg()) : -1;
    if (size < 0)
        return std::nullopt;
    std::vector<char> bytes(size_t(size > kWhole ? kStart : size));
    file.seekg(0);
    file.read(bytes.data(), std::streamsize(bytes.size()));
    return OfMemory(bytes.data(), size_t(file.gcount()));
}

Fingerprint FileFingerprint::OfMemory(const void* bytes, size_t count)
{
    CacheDigest digest;
    digest.Update(bytes, count);
    return digest.Final();
}
