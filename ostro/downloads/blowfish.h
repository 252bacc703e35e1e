#pragma once

#include <cstddef>
#include <cstdint>
#include <mutex>
#include <span>

// The cipher of the service's own data tables: blocks of 8 bytes, each half in little-endian order, no padding. There
// is one key for the whole process, so whoever sets it holds the lock until the buffer is done.
std::mutex& cipher_lock();

// 1 to 56 bytes; a refused key leaves the former one.
bool BlowfishSetKey(std::span<const uint8_t> key);

// Bytes behind the last whole block stay. False without a key or a whole block.
bool BlowfishEncryptBuffer(std::span<uint8_t> buffer);
bool BlowfishDecryptBuffer(std::span<uint8_t> buffer);

void BlowfishEncryptBlock(uint32_t& left, uint32_t& right);
void BlowfishDecryptBlock(uint32_t& left, uint32_t& right);
