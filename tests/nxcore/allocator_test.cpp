#include "nxcore/memory/allocator.h"
#include "nxcore/memory/result.h"

#include <fstream>
#include <sys/resource.h>
#include <thread>
#include <unistd.h>

namespace
{

TEST(Allocator, BlocksAreAlignedAndKeepTheirBytes)
{
    for (const size_t size : {1, 16, 17, 128, 129, 4096, 4097, 100000}) {
        void* block = Nxmalloc(size);
        EXPECT_EQ(uintptr_t(block) % 16, 0u) << size;
        Nxmemfill(0x55555555, block, size);
        void* neighbour = Nxmalloc(size);
        Nxmemfill(0, neighbour, size);
        const auto* bytes = static_cast<uint8_t*>(block);
        EXPECT_EQ(std::count(bytes, bytes + size, 0x55), ptrdiff_t(size));
        Nxfree(neighbour);
        Nxfree(block);
    }
}

TEST(Allocator, ASizeOfZeroGivesNullAndNoError)
{
    int local = 0;
    Nxfree(&local);
    EXPECT_EQ(NxMemError(), kNxNoMemory);
    EXPECT_EQ(Nxmalloc(0), nullptr);
    EXPECT_EQ(NxMemError(), kNxNoMemory);
}

TEST(Allocator, ImpossibleSizesGiveNull)
{
    EXPECT_EQ(Nxmalloc(SIZE_MAX), nullptr);
    EXPECT_EQ(Nxmalloc(SIZE_MAX - 2), nullptr);
    EXPECT_EQ(Nxcalloc(SIZE_MAX / 2, 4), nullptr);
}

TEST(Allocator, ASecondFreeChangesNothing)
{
    for (const size_t size : {40, 5000}) {
        void* block = Nxmalloc(size);
        Nxfree(block);
        Nxfree(block);
        EXPECT_EQ(NxMemError(), kNxFreedAlready);
        void* a = Nxmalloc(size);
        void* b = Nxmalloc(size);
        EXPECT_NE(a, b);
        Nxfree(a);
        Nxfree(b);
    }
}

TEST(Allocator, ResizingKeepsTheContent)
{
    auto* block = static_cast<uint8_t*>(Nxmalloc(33));
    for (int i = 0; i < 33; i++)
        block[i] = uint8_t(i);
    for (const size_t size : {36, 5000, 200000, 40}) {
        block = static_cast<uint8_t*>(Nxrealloc(block, size));
        for (int i = 0; i < 33; i++)
            ASSERT_EQ(block[i], i) << size;
    }
    EXPECT_EQ(Nxrealloc(block, 0), nullptr);
    EXPECT_EQ(Nxrealloc(block, 50), nullptr) << "was freed";
}

size_t resident_pages()
{
    size_t all = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> all >> resident;
    return resident;
}

TEST(Allocator, ManySmallBlocksGiveTheirMemoryBackAndLeaveTheirNeighbours)
{
    constexpr size_t count = 200000, size = 300, kept_each = 5000;
    std::vector<uint32_t*> blocks(count);
    for (uint32_t i = 0; i < count; i++) {
        blocks[i] = static_cast<uint32_t*>(Nxmalloc(size));
        *blocks[i] = i;
    }
    const size_t before = resident_pages();
    for (uint32_t i = 0; i < count; i++)
        if (i % kept_each != 0)
            Nxfree(blocks[i]);
    EXPECT_LT(resident_pages(), before - count * size / 2 / size_t(getpagesize()));
    for (uint32_t i = 0; i < count; i += kept_each) {
        EXPECT_EQ(*blocks[i], i);
        Nxfree(blocks[i]);
    }
}

TEST(Allocator, ThreadsFreeEachOthersBlocks)
{
    std::vector<std::vector<uint32_t*>> made(4);
    for (int round = 0; round < 20; round++) {
        std::vector<std::thread> threads;
        for (size_t id = 0; id < made.size(); id++) {
            threads.emplace_back([&, id] {
                for (size_t i = 0; i < 5000; i++) {
                    const size_t size = 4 * (1 + i * 7 % 300);
                    auto* block = static_cast<uint32_t*>(Nxmalloc(size));
                    Nxmemfill(uint32_t(id), block, size);
                    made[id].push_back(block);
                }
            });
        }
        for (std::thread& thread : threads)
            thread.join();
        threads.clear();
        for (size_t id = 0; id < made.size(); id++) {
            threads.emplace_back([&, id] {
                const size_t other = (id + 1) % made.size();
                for (uint32_t* block : made[other]) {
                    EXPECT_EQ(*block, other);
                    Nxfree(block);
                }
            });
        }
        for (std::thread& thread : threads)
            thread.join();
        for (auto& blocks : made)
            blocks.clear();
    }
}

#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__) // they need more address space at any time

// As much address space as is in use, and a little.
void limit_memory(size_t more)
{
    std::ifstream sizes("/proc/self/statm");
    size_t pages = 0;
    sizes >> pages;
    rlimit limit = {};
    getrlimit(RLIMIT_AS, &limit);
    limit.rlim_cur = pages * size_t(sysconf(_SC_PAGESIZE)) + more;
    setrlimit(RLIMIT_AS, &limit);
}

TEST(AllocatorDeathTest, KeepsAReserveForSmallRequests)
{
    const auto run_short = [] {
        Nxfree(Nxmalloc(1 << 20)); // the first large request fills the reserve
        limit_memory(4 << 20);
        const bool is_told_early = NxMemoryRanShort();
        bool small = true;
        for (int i = 0; i < 400; i++)
            small = small && Nxmalloc(40000);
        const bool is_told = NxMemoryRanShort();
        const bool large = Nxmalloc(1 << 20);
        limit_memory(200 << 20);
        const bool recovers = Nxmalloc(1 << 20);
        _exit(!is_told_early && small && is_told && !large && recovers ? 0 : 1);
    };
    EXPECT_EXIT(run_short(), testing::ExitedWithCode(0), "");
}

#endif

TEST(MemoryFill, EndsWithTheLowestByte)
{
    uint8_t bytes[8] = {};
    Nxmemfill(0x11223344, bytes, 7);
    EXPECT_THAT(bytes, testing::ElementsAre(0x44, 0x33, 0x22, 0x11, 0x44, 0x44, 0x44, 0));
}

} // namespace
