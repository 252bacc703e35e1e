#include "nxcore/memory/small_blocks.h"

#include <algorithm>
#include <atomic>
#include <bit>
#include <mutex>
#include <sys/mman.h>
#include <sys/resource.h>
#include <unistd.h>

namespace small_blocks
{
namespace
{

constexpr size_t kPageSize = 16384;
constexpr size_t kAlignment = 16;
constexpr int kClasses = 28;
constexpr uint32_t kInUse = 0xA35B10C4;
constexpr uint32_t kFree = 0xF35B10C4;

// Stands before the caller's bytes.
struct alignas(kAlignment) Block {
    uint32_t marker;
    uint32_t sizeClass;
    Block* next; // while free
};

struct Page {
    Page* next; // in its class's chain of pages with free blocks
    Page* previous;
    Block* free;
    uint32_t used;
    bool chained;
};

constexpr size_t kFirstBlock = 48;
static_assert(sizeof(Page) <= kFirstBlock);

// Steps of 16 bytes up to 128, then four steps to each power of two.
constexpr int class_of(size_t size)
{
    if (size <= 128)
        return int((size - 1) / 16);
    const int bits = std::bit_width(size - 1);
    return 8 + (bits - 8) * 4 + int((size - 1) >> (bits - 3)) - 4;
}

constexpr size_t size_of_class(int sizeClass)
{
    if (sizeClass < 8)
        return size_t(sizeClass + 1) * 16;
    const int step = (sizeClass - 8) % 4 + 5;
    return size_t(step) << ((sizeClass - 8) / 4 + 5);
}

static_assert(class_of(kLargest) == kClasses - 1 && size_of_class(kClasses - 1) == kLargest);
static_assert(class_of(129) == 8 && size_of_class(8) == 160 && size_of_class(class_of(33)) == 48);

// How many blocks a thread keeps at hand: it begins with few, and with each refill it may keep more.
constexpr uint32_t kFirstLimit = 16;
constexpr uint32_t largest_limit(int sizeClass)
{
    return uint32_t((size_t(512) << 10) / size_of_class(sizeClass));
}

// The reserved range. Pages are made usable in runs; given-back pages are used again first.
class PageStore
{
public:
    void* Take()
    {
        std::lock_guard lock(m_guard);
        if (m_free_count > 0) {
            const size_t page = m_free_pages[--m_free_count];
            m_cold_count = std::min(m_cold_count, m_free_count);
            return m_start + page * kPageSize;
        }
        if (!m_start && !Reserve())
            return nullptr;
        if (m_used == m_usable && !Extend())
            return nullptr;
        return m_start + kPageSize * m_used++;
    }

    void Give(void* page)
    {
        std::lock_guard lock(m_guard);
        m_free_pages[m_free_count++] = uint32_t((static_cast<uint8_t*>(page) - m_start) / kPageSize);
        if (m_free_count - m_cold_count == kWarmPages + kCooledAtOnce)
            CoolPages();
    }

    bool Contains(const void* address) const
    {
        return uintptr_t(address) - m_begin.load(std::memory_order_relaxed) < m_size.load(std::memory_order_relaxed);
    }

private:
    static constexpr size_t kRun = 64;
    static constexpr size_t kWarmPages = 256;     // more than these give their memory back to the system,
    static constexpr size_t kCooledAtOnce = 1024; // so many together

    // Of the warm pages those that were given first. Asking the system takes long, once for each run of neighbours.
    void CoolPages()
    {
        uint32_t* const first = m_free_pages + m_cold_count;
        uint32_t* const end = first + kCooledAtOnce;
        std::sort(first, end);
        const auto own = size_t(getpagesize());
        for (uint32_t* run = first; run != end;) {
            uint32_t* next = run + 1;
            while (next != end && *next == *run + uint32_t(next - run))
                ++next;
            // The system's own pages can be larger: those that others share stay.
            const size_t begin = (size_t(*run) * kPageSize + own - 1) / own * own;
            const size_t behind = (size_t(*run) + size_t(next - run)) * kPageSize / own * own;
            if (begin < behind)
                madvise(m_start + begin, behind - begin, MADV_DONTNEED);
            run = next;
        }
        m_cold_count += kCooledAtOnce;
    }

    // Where the address space is limited, the rest of the program needs most of it.
    static size_t FirstSizeToTry()
    {
        constexpr size_t most = size_t(64) << 30;
        rlimit space = {};
        if (getrlimit(RLIMIT_AS, &space) != 0 || space.rlim_cur == RLIM_INFINITY)
            return most;
        return std::clamp(std::bit_floor(size_t(space.rlim_cur / 8)), kPageSize * kRun, most);
    }

    bool Reserve()
    {
        for (size_t size = FirstSizeToTry(); size >= kPageSize * kRun; size /= 2) {
            void* range =
                mmap(nullptr, size + kPageSize, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
            if (range == MAP_FAILED)
                continue;
            const size_t pages = size / kPageSize;
            void* numbers = mmap(nullptr, pages * sizeof(uint32_t), PROT_READ | PROT_WRITE,
                                 MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
            if (numbers == MAP_FAILED) {
                munmap(range, size + kPageSize);
                continue;
            }
            m_free_pages = static_cast<uint32_t*>(numbers);
            m_start = reinterpret_cast<uint8_t*>((uintptr_t(range) + kPageSize - 1) & ~(kPageSize - 1));
            m_begin = uintptr_t(m_start) + sizeof(Block);
            m_reserved = pages;
            return true;
        }
        return false;
    }

    bool Extend()
    {
        if (m_usable + kRun > m_reserved)
            return false;
        if (mprotect(m_start + m_usable * kPageSize, kRun * kPageSize, PROT_READ | PROT_WRITE) != 0)
            return false;
        m_usable += kRun;
        m_size = m_usable * kPageSize - sizeof(Block);
        return true;
    }

    std::mutex m_guard;
    uint8_t* m_start = nullptr;
    size_t m_used = 0;
    uint32_t* m_free_pages = nullptr;
    size_t m_free_count = 0;
    size_t m_cold_count = 0; // the first of them, without memory
    size_t m_reserved = 0;   // pages
    size_t m_usable = 0;
    std::atomic<uintptr_t> m_begin = 0; // the first address that can have a header before it
    std::atomic<size_t> m_size = 0;
};

constinit PageStore store;

Page* page_of(Block* block)
{
    return reinterpret_cast<Page*>(uintptr_t(block) & ~(kPageSize - 1));
}

// The pages of one size class that have free blocks. One empty page stays, so that a single block that comes and goes
// does not move pages.
class ClassPages
{
public:
    // A list of up to `wanted` blocks.
    Block* Take(int sizeClass, uint32_t wanted, uint32_t& taken)
    {
        std::lock_guard lock(m_guard);
        Block* list = nullptr;
        for (taken = 0; taken < wanted; taken++) {
            if (!m_first && !(taken == 0 && AddPage(sizeClass)))
                break;
            Page* page = m_first;
            Block* block = page->free;
            page->free = block->next;
            page->used++;
            if (!page->free)
                Unchain(page);
            block->next = list;
            list = block;
        }
        return list;
    }

    void Give(Block* list)
    {
        std::lock_guard lock(m_guard);
        while (list) {
            Block* block = std::exchange(list, list->next);
            Page* page = page_of(block);
            block->next = page->free;
            page->free = block;
            if (!page->chained)
                Chain(page);
            if (--page->used == 0 && (page->next || page->previous)) {
                Unchain(page);
                store.Give(page);
            }
        }
    }

private:
    bool AddPage(int sizeClass)
    {
        auto* page = static_cast<Page*>(store.Take());
        if (!page)
            return false;
        *page = {};
        const size_t stride = sizeof(Block) + size_of_class(sizeClass);
        uint8_t* const start = reinterpret_cast<uint8_t*>(page);
        for (size_t at = kFirstBlock + (kPageSize - kFirstBlock) / stride * stride; at > kFirstBlock;) {
            at -= stride;
            auto* block = reinterpret_cast<Block*>(start + at);
            *block = {kFree, uint32_t(sizeClass), page->free};
            page->free = block;
        }
        Chain(page);
        return true;
    }

    void Chain(Page* page)
    {
        page->chained = true;
        page->previous = nullptr;
        page->next = m_first;
        if (m_first)
            m_first->previous = page;
        m_first = page;
    }

    void Unchain(Page* page)
    {
        page->chained = false;
        (page->previous ? page->previous->next : m_first) = page->next;
        if (page->next)
            page->next->previous = page->previous;
        page->next = page->previous = nullptr;
    }

    std::mutex m_guard;
    Page* m_first = nullptr;
};

constinit ClassPages classes[kClasses];

// What a thread has at hand. All zero at first, so that using it needs no check whether it was constructed.
struct AtHand {
    Block* first;
    uint32_t count;
    uint32_t limit; // 0 until the thread has announced itself, and after its end
};

[[gnu::tls_model("initial-exec")]] constinit thread_local AtHand at_hand[kClasses] = {};
[[gnu::tls_model("initial-exec")]] constinit thread_local bool thread_ended = false;

// Gives everything back when the thread ends; what is freed after that goes straight to the pages.
struct ThreadEnd {
    ThreadEnd()
    {
        for (int i = 0; i < kClasses; i++)
            at_hand[i].limit = kFirstLimit;
    }
    ~ThreadEnd()
    {
        thread_ended = true;
        for (int i = 0; i < kClasses; i++) {
            classes[i].Give(std::exchange(at_hand[i], AtHand{}).first);
        }
    }
};

void announce_thread()
{
    static thread_local ThreadEnd end;
    (void)end;
}

[[gnu::noinline]] Block* refill(int sizeClass)
{
    AtHand& own = at_hand[sizeClass];
    if (own.limit == 0 && !thread_ended)
        announce_thread();
    own.limit = std::min(own.limit * 2, largest_limit(sizeClass));
    uint32_t taken = 0;
    Block* list = classes[sizeClass].Take(sizeClass, std::max(own.limit / 2, 1u), taken);
    if (!list)
        return nullptr;
    own.first = list->next;
    own.count = taken - 1;
    return list;
}

// Keeps the blocks that were freed last: their memory is still in the processor's cache.
[[gnu::noinline]] void give_back(int sizeClass)
{
    AtHand& own = at_hand[sizeClass];
    if (own.limit == 0 && !thread_ended)
        announce_thread();
    if (own.count <= own.limit)
        return;
    const uint32_t kept = own.limit / 2;
    Block** end = &own.first;
    for (uint32_t i = 0; i < kept; i++)
        end = &(*end)->next;
    own.count = kept;
    classes[sizeClass].Give(std::exchange(*end, nullptr));
}

Block* block_of(const void* memory)
{
    return static_cast<Block*>(const_cast<void*>(memory)) - 1;
}

} // namespace

void* allocate(size_t size)
{
    const int sizeClass = class_of(size);
    AtHand& own = at_hand[sizeClass];
    Block* block = own.first;
    if (block) [[likely]] {
        own.first = block->next;
        own.count--;
    } else {
        block = refill(sizeClass);
        if (!block)
            return nullptr;
    }
    block->marker = kInUse;
    return block + 1;
}

bool contains(const void* address)
{
    return store.Contains(address);
}

Condition condition(const void* memory)
{
    const Block* block = block_of(memory);
    if (uintptr_t(memory) % kAlignment != 0 || block->sizeClass >= kClasses)
        return Condition::NotABlock;
    if (block->marker == kInUse) [[likely]]
        return Condition::InUse;
    return block->marker == kFree ? Condition::Free : Condition::NotABlock;
}

size_t room(const void* memory)
{
    return size_of_class(int(block_of(memory)->sizeClass));
}

void free(void* memory)
{
    Block* block = block_of(memory);
    const int sizeClass = int(block->sizeClass);
    AtHand& own = at_hand[sizeClass];
    block->marker = kFree;
    block->next = own.first;
    own.first = block;
    if (++own.count > own.limit) [[unlikely]]
        give_back(sizeClass);
}

} // namespace small_blocks
