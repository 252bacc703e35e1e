#pragma once

#include <cstddef>
#include <cstdint>

// Blocks of up to 4096 bytes. They are cut from pages of 16 KB, one size class a page, and every thread keeps a few of
// each class at hand, so that most requests take no lock. Their address range is reserved once and stays readable,
// which makes every address in it safe to examine.
namespace [[gnu::visibility("hidden")]] small_blocks
{

constexpr size_t kLargest = 4096;

void* allocate(size_t size); // 1 to kLargest bytes; null without memory
bool contains(const void* address);

// For addresses that the range contains.
enum class Condition { InUse, Free, NotABlock };
Condition condition(const void* block);

// For blocks in use.
size_t room(const void* block);
void free(void* block);

} // namespace gnu::visibility("hidden")]]small_blocks
