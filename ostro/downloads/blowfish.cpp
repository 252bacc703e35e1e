#include "ostro/downloads/blowfish.h"

#include <algorithm>
#include <array>
#include <nettle/blowfish.h>

namespace
{

using Block = std::array<uint8_t, BLOWFISH_BLOCK_SIZE>;
using Cipher = void (*)(const blowfish_ctx*, size_t, uint8_t*, const uint8_t*);

struct KeySchedule {
    blowfish_ctx context{};
    bool set = false;
};

KeySchedule schedule;

void turn_halves(std::span<uint8_t> block) // between both byte orders
{
    std::reverse(block.begin(), block.begin() + 4);
    std::reverse(block.begin() + 4, block.end());
}

bool process_buffer(std::span<uint8_t> buffer, Cipher cipher)
{
    if (!schedule.set || buffer.size() < BLOWFISH_BLOCK_SIZE)
        return false;
    for (; buffer.size() >= BLOWFISH_BLOCK_SIZE; buffer = buffer.subspan(BLOWFISH_BLOCK_SIZE)) {
        const std::span<uint8_t> block = buffer.first(BLOWFISH_BLOCK_SIZE);
        turn_halves(block);
        cipher(&schedule.context, block.size(), block.data(), block.data());
        turn_halves(block);
    }
    return true;
}

void process_block(uint32_t& left, uint32_t& right, Cipher cipher)
{
    Block block;
    for (int byte = 0; byte < 4; ++byte) {
        block[byte] = uint8_t(left >> (8 * byte));
        block[4 + byte] = uint8_t(right >> (8 * byte));
    }
    if (!process_buffer(block, cipher))
        return;
    left = right = 0;
    for (int byte = 0; byte < 4; ++byte) {
        left |= uint32_t(block[byte]) << (8 * byte);
        right |= uint32_t(block[4 + byte]) << (8 * byte);
    }
}

} // namespace

std::mutex& cipher_lock()
{
    static std::mutex lock;
    return lock;
}

bool BlowfishSetKey(std::span<const uint8_t> key)
{
    if (key.empty() || key.size() > BLOWFISH_MAX_KEY_SIZE)
        return false;
    // The library takes 8 bytes or more, and repeats a key as the cipher does: a short one is repeated before.
    std::array<uint8_t, BLOWFISH_MAX_KEY_SIZE> repeated;
    const size_t length = key.size() < BLOWFISH_MIN_KEY_SIZE ? key.size() * BLOWFISH_MIN_KEY_SIZE : key.size();
    for (size_t byte = 0; byte < length; ++byte)
        repeated[byte] = key[byte % key.size()];
    blowfish_set_key(&schedule.context, length, repeated.data()); // a weak key works, too
    schedule.set = true;
    return true;
}

bool BlowfishEncryptBuffer(std::span<uint8_t> buffer)
{
    return process_buffer(buffer, blowfish_encrypt);
}

bool BlowfishDecryptBuffer(std::span<uint8_t> buffer)
{
    return process_buffer(buffer, blowfish_decrypt);
}

void BlowfishEncryptBlock(uint32_t& left, uint32_t& right)
{
    process_block(left, right, blowfish_encrypt);
}

void BlowfishDecryptBlock(uint32_t& left, uint32_t& right)
{
    process_block(left, right, blowfish_decrypt);
}
