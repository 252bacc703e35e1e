#include "nxcore/memory/memory_reserve.h"

#include <algorithm>
#include <atomic>
#include <sys/mman.h>
#include <sys/resource.h>

namespace memory_reserve
{
namespace
{

constexpr size_t kReserve = 32 << 20;
constexpr size_t kLittle = 512 << 10;          // windows of messages are no larger
constexpr size_t kRoomForLibraries = 64 << 20; // they end the program when they get nothing: threads need stacks

enum class Condition { NotNeededYet, Kept, GivenUp };

constinit std::atomic<Condition> condition = Condition::NotNeededYet;
constinit std::atomic<void*> reserve = nullptr;
constinit std::atomic<bool> needed = false;

// Address space alone costs nothing; where memory is short, it is what runs out.
bool keep()
{
    void* const memory =
        mmap(nullptr, kReserve, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    if (memory == MAP_FAILED)
        return false;
    void* nothing = nullptr;
    if (!reserve.compare_exchange_strong(nothing, memory))
        munmap(memory, kReserve); // another thread was faster
    condition = Condition::Kept;
    return true;
}

// What limits the address space is the only thing that fails early enough to be noticed.
bool leaves_room(size_t size)
{
    rlimit space = {};
    if (getrlimit(RLIMIT_AS, &space) != 0 || space.rlim_cur == RLIM_INFINITY)
        return true;
    const size_t wanted = size + std::min(kRoomForLibraries, size_t(space.rlim_cur / 16));
    void* const room = mmap(nullptr, wanted, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    if (room == MAP_FAILED)
        return false;
    munmap(room, wanted);
    return true;
}

} // namespace

bool allows(size_t size)
{
    return size <= kLittle ||
           ((condition.load(std::memory_order_relaxed) == Condition::Kept || keep()) && leaves_room(size));
}

bool give_up(size_t size)
{
    condition = Condition::GivenUp;
    void* const memory = reserve.exchange(nullptr);
    if (memory)
        munmap(memory, kReserve);
    if (size > kLittle)
        return false;
    needed = true;
    return true;
}

bool was_needed()
{
    return needed.load(std::memory_order_relaxed) && needed.exchange(false);
}

} // namespace memory_reserve
