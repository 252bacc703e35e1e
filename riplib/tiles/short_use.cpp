#include "riplib/tiles/short_use.h"

#include <thread>

namespace
{

// One for each thread that ever used tiles at the same time as others. Threads that end leave theirs to the next.
struct alignas(64) Entry {
    std::atomic<uint32_t> uses = 0;
    std::atomic<bool> taken = true;
    Entry* next = nullptr;
};

std::atomic<Entry*> first_entry = nullptr;

Entry& take_entry()
{
    for (Entry* entry = first_entry; entry; entry = entry->next)
        if (!entry->taken && !entry->taken.exchange(true))
            return *entry;
    Entry* const made = new Entry;
    made->next = first_entry;
    while (!first_entry.compare_exchange_weak(made->next, made))
        ;
    return *made;
}

struct EntryOfThread {
    Entry& entry = take_entry();
    ~EntryOfThread() { entry.taken = false; }
};

} // namespace

ShortUse::Count& ShortUse::OfThisThread()
{
    static thread_local Count* uses = nullptr;
    if (!uses) {
        static thread_local EntryOfThread kept;
        uses = &kept.entry.uses;
    }
    return *uses;
}

void ShortUse::WaitForOthers()
{
    for (const Entry* entry = first_entry; entry; entry = entry->next) {
        const uint32_t seen = entry->uses;
        while (seen % 2 && entry->uses == seen)
            std::this_thread::yield();
    }
}
