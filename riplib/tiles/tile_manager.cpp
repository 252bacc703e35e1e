#include "riplib/tile_manager.h"

#include "platform/toolbox/paths.h"
#include <algorithm>
#include <array>
#include <chrono>
#include <fstream>
#include <new>
#include <sys/mman.h>
#include <sys/resource.h>
#include <unistd.h>

#include "riplib/picture_database.h"
#include "riplib/tiles/paging_file.h"

namespace
{

constexpr int smallest_budget = 8;
constexpr int largest_budget = 16'000'000; // more than any machine has
constexpr int always_granted = 9319;       // tiles, two gigabytes; for more, other programs come first
constexpr uint32_t desired_free_memory = 5'000'000;

// Tiles start at whole pages, so that each one's memory can be given back to the system.
constexpr int64_t tile_stride = (tile_bytes + 4095) / 4096 * 4096;

// Locked tiles and a full disk can hold more tiles than the budget has. Pixels count for more than the
// budget then, up to this limit.
constexpr int limit_beyond(int budget)
{
    return budget + budget / 4 + 64;
}

// So many tiles that cannot be written are tried for one request; after them only unchanged ones can leave.
constexpr size_t most_refusals = 8;

// Changes never take these: what lies on disk can always be read.
constexpr int kept_for_reading = 96;

constexpr int smallest_pool = limit_beyond(smallest_budget) + kept_for_reading;

// Where the address space is limited, the rest of the program needs some, too.
int first_pool_to_try(int budget)
{
    const int wanted = limit_beyond(budget) + kept_for_reading;
    rlimit space = {};
    if (getrlimit(RLIMIT_AS, &space) != 0 || space.rlim_cur == RLIM_INFINITY)
        return wanted;
    return int(std::clamp<uint64_t>(space.rlim_cur / 3 / uint64_t(tile_stride), smallest_pool, uint64_t(wanted)));
}

uint64_t memory_of_this_machine()
{
    return uint64_t(sysconf(_SC_PHYS_PAGES)) * uint64_t(sysconf(_SC_PAGESIZE));
}

// What programs may take without pushing anything to disk.
uint64_t available_memory()
{
    std::ifstream figures("/proc/meminfo");
    std::string name, rest;
    for (uint64_t kilobytes = 0; figures >> name >> kilobytes; std::getline(figures, rest))
        if (name == "MemAvailable:")
            return kilobytes * 1024;
    return UINT64_MAX;
}

thread_local bool asking = false; // this thread asks the program for room

} // namespace

// Never destroyed: pictures may outlive any static object.
ITileManager& ITileManager::instance()
{
    static ITileManager& manager = *new ITileManager;
    return manager;
}

ITileManager::ITileManager() : physical_memory_(memory_of_this_machine()), paging_file_(std::make_unique<PagingFile>())
{
    init_tiles();
}

bool ITileManager::init_tiles()
{
    StateLock lock(state_);
    if (tiles_)
        return true;
    // A start that leaves nothing for windows ends there.
    const auto reserve = [](int tiles) {
        constexpr size_t for_the_rest = 48 << 20;
        const size_t size = size_t(tile_stride) * size_t(tiles);
        void* const space = mmap(nullptr, size + for_the_rest, PROT_READ | PROT_WRITE,
                                 MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
        if (space != MAP_FAILED)
            munmap(static_cast<uint8_t*>(space) + size, for_the_rest);
        return space;
    };
    pool_size_ = first_pool_to_try(std::max(BudgetFor(memory_of_this_machine(), 100), always_granted));
    void* memory = reserve(pool_size_);
    while (memory == MAP_FAILED && pool_size_ / 2 >= smallest_pool)
        memory = reserve(pool_size_ /= 2);
    if (memory == MAP_FAILED)
        return false;
    UpdateBudget(lock);
    // Tiles are taken in order, so large pages fill up, and the system has to provide far fewer of them.
    madvise(memory, size_t(tile_stride) * size_t(pool_size_), MADV_HUGEPAGE);
    void* const records = mmap(nullptr, sizeof(ITile) * size_t(pool_size_), PROT_READ | PROT_WRITE,
                               MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    if (records == MAP_FAILED)
        return false;
    memory_ = static_cast<uint8_t*>(memory);
    tiles_ = static_cast<ITile*>(records);
    return true;
}

bool ITileManager::IsInitialized() const
{
    StateLock lock(state_);
    return tiles_ != nullptr;
}

void ITileManager::cleanupTiles()
{
    StateLock lock(state_);
    paging_file_->Close();
    for (int i = 0; i < committed_end_; i++) {
        Detach(tiles_[i]);
        tiles_[i].committed_ = false;
    }
    if (memory_)
        madvise(memory_, size_t(tile_stride) * size_t(pool_size_), MADV_DONTNEED);
    first_uncommitted_ = committed_end_ = first_free_ = in_use_ = free_ = granted_ = 0;
    oldest_.clear();
    ITile::changes_stay_in_memory = false;
}

// --- Budget

int ITileManager::BudgetFor(uint64_t physical_memory, int percent)
{
    constexpr uint64_t kept_for_the_system = 0x800'0000;
    const uint64_t for_tiles =
        physical_memory > 0x8ff'ffff ? physical_memory - kept_for_the_system : uint64_t(0x100'0000);
    const uint64_t tiles = for_tiles / tile_cost * uint64_t(std::clamp(percent, 0, 100)) / 100;
    return int(std::clamp<uint64_t>(tiles, smallest_budget, largest_budget));
}

void ITileManager::UpdateBudget(StateLock&)
{
    const int most = (pool_size_ - kept_for_reading - limit_beyond(0)) * 4 / 5 + 1;
    budget_ = std::min(BudgetFor(physical_memory_, usage_percent_), std::max(most, smallest_budget));
    granted_ = 0;
    FreeTiles((in_use_ - budget_) * tile_cost);
}

// Asked for before a tile is added. The answer holds for a while.
bool ITileManager::OthersLeaveMemory()
{
    constexpr int tiles_at_once = 256;
    constexpr auto pause = std::chrono::milliseconds(200);
    if (in_use_ < std::max(always_granted, granted_))
        return true;
    const auto now = std::chrono::steady_clock::now();
    if (now < next_request_)
        return false;
    if (available_memory() >= memory_of_this_machine() / 10 + uint64_t(tiles_at_once) * tile_stride) {
        granted_ = in_use_ + tiles_at_once;
        return true;
    }
    next_request_ = now + pause;
    return false;
}

void ITileManager::SetPhysicalMemoryUsage(int percent)
{
    StateLock lock(state_);
    usage_percent_ = percent;
    UpdateBudget(lock);
}

void ITileManager::SetPhysicalMemory(uint64_t bytes)
{
    StateLock lock(state_);
    physical_memory_ = bytes;
    UpdateBudget(lock);
}

uint64_t ITileManager::GetTotalMemForApp() const
{
    return uint64_t(get_tile_budget()) * tile_cost;
}

uint64_t ITileManager::GetFreeMem() const
{
    StateLock lock(state_);
    return uint64_t(std::max(budget_ - in_use_, 0)) * tile_cost;
}

uint32_t ITileManager::GetDesiredFreeMem() const
{
    return desired_free_memory;
}

int ITileManager::get_n_tiles() const
{
    StateLock lock(state_);
    return in_use_;
}

int ITileManager::get_tile_budget() const
{
    StateLock lock(state_);
    return budget_;
}

int ITileManager::locked_tiles() const
{
    StateLock lock(state_);
    return int(std::count_if(&tiles_[0], &tiles_[committed_end_], [](const ITile& tile) { return tile.IsLocked(); }));
}

int ITileManager::free_tiles() const
{
    StateLock lock(state_);
    return int(std::count_if(&tiles_[0], &tiles_[committed_end_],
                             [](const ITile& tile) { return tile.committed_ && tile.free_ && !tile.IsLocked(); }));
}

bool ITileManager::memory_prep(uint64_t bytes)
{
    StateLock lock(state_);
    if (in_use_ == 0)
        return true;
    const int64_t available = (budget_ - in_use_) * tile_cost;
    const int64_t wanted = int64_t(std::min<uint64_t>(bytes, INT64_MAX / 2));
    return wanted <= available || FreeTiles(wanted - available) >= wanted - available;
}

int64_t ITileManager::free_mem(int64_t bytes)
{
    StateLock lock(state_);
    return FreeTiles(bytes);
}

int64_t ITileManager::FreeTiles(int64_t bytes)
{
    int64_t freed = 0;
    while (freed < bytes && in_use_ > 1) {
        ITile* tile = TakeTile(false);
        if (!tile)
            break;
        DecommitTile(*tile);
        tile->EndClaim(false);
        freed += tile_cost;
    }
    return freed;
}

// --- Tiles

void ITileManager::SetFree(ITile& tile, bool free)
{
    if (tile.free_ != free)
        free_ += free ? 1 : -1;
    tile.free_ = free;
    if (free)
        first_free_ = std::min(first_free_, int(&tile - tiles_));
}

ITile* ITileManager::CommitTile()
{
    while (first_uncommitted_ < made_ && tiles_[first_uncommitted_].committed_)
        first_uncommitted_++;
    for (int i = first_uncommitted_; i < pool_size_; i++) {
        if (i == made_) {
            new (&tiles_[i]) ITile;
            tiles_[i].data_ = reinterpret_cast<uint32_t*>(memory_ + i * tile_stride);
            made_++;
        }
        ITile& tile = tiles_[i];
        if (tile.committed_ || !tile.TryClaim())
            continue;
        tile.committed_ = true;
        committed_end_ = std::max(committed_end_, i + 1);
        first_free_ = std::min(first_free_, i);
        in_use_++;
        free_++;
        return &tile;
    }
    return nullptr;
}

void ITileManager::DecommitTile(ITile& tile)
{
    madvise(tile.data_, tile_stride, MADV_DONTNEED);
    tile.committed_ = false;
    first_uncommitted_ = std::min(first_uncommitted_, int(&tile - &tiles_[0]));
    in_use_--;
    free_--;
}

ITile* ITileManager::FindFree()
{
    if (free_ == 0)
        return nullptr;
    while (first_free_ < committed_end_ && !(tiles_[first_free_].committed_ && tiles_[first_free_].free_))
        first_free_++;
    for (int i = first_free_; i < committed_end_; i++) {
        ITile& tile = tiles_[i];
        if (tile.committed_ && tile.free_ && !tile.grabbed_ && tile.TryClaim())
            return &tile;
    }
    return nullptr;
}

// Going through all tiles takes longer than writing one. So each time finds a few that will be the next to leave.
template <class CanLeave>
void ITileManager::CollectOldest(const CanLeave& can_leave)
{
    const size_t most = size_t(committed_end_) / 64 + 1;
    const auto is_older = [](const OldTile& a, const OldTile& b) { return a.use < b.use; };
    oldest_.clear();
    for (int i = 0; i < committed_end_; i++) {
        ITile& tile = tiles_[i];
        const OldTile found = {&tile, tile.last_use_.load(std::memory_order_relaxed)};
        if (oldest_.size() == most && !is_older(found, oldest_.front()))
            continue;
        if (!tile.committed_ || tile.free_ || tile.grabbed_ || tile.holds_.load(std::memory_order_relaxed) ||
            !can_leave(tile))
            continue;
        if (oldest_.size() == most) {
            std::ranges::pop_heap(oldest_, is_older);
            oldest_.pop_back();
        }
        oldest_.push_back(found);
        std::ranges::push_heap(oldest_, is_older);
    }
    std::ranges::sort_heap(oldest_, is_older);
    std::ranges::reverse(oldest_);
}

ITile* ITileManager::FindLeastRecent(bool allow_new_slots, std::span<ITile* const> refused)
{
    if (ITile* const free = FindFree())
        return free;
    const auto can_leave = [&](const ITile& tile) {
        if (!tile.dirty_.load(std::memory_order_relaxed))
            return true;
        if (refused.size() >= most_refusals)
            return false;
        const int64_t slot = tile.control_->disk_address_;
        return (allow_new_slots || (slot > 0 && !paging_file_->IsShared(slot))) &&
               std::find(refused.begin(), refused.end(), &tile) == refused.end();
    };
    for (;;) {
        while (!oldest_.empty()) {
            const auto [tile, use] = oldest_.back();
            oldest_.pop_back();
            const bool is_unused = tile->committed_ && !tile->free_ && !tile->grabbed_ && tile->last_use_ == use;
            if (is_unused && can_leave(*tile) && tile->TryClaim())
                return tile;
        }
        CollectOldest(can_leave);
        if (oldest_.empty())
            return nullptr;
    }
}

// A claimed tile that belongs to no cell, or null.
ITile* ITileManager::TakeTile(bool may_grow)
{
    if (!tiles_)
        return nullptr;
    may_grow = may_grow && in_use_ < budget_ && OthersLeaveMemory();
    if (may_grow && free_ == 0)
        if (ITile* fresh = CommitTile())
            return fresh;

    bool allow_new_slots = true;
    std::array<ITile*, most_refusals> refused;
    size_t refusals = 0;
    while (ITile* tile = FindLeastRecent(allow_new_slots, std::span(refused).first(refusals))) {
        if (tile->free_)
            return tile;
        if (ITile* fresh = may_grow ? CommitTile() : nullptr) {
            tile->EndClaim(false);
            return fresh;
        }
        const WriteResult result = tile->dirty_ ? WriteTile(*tile) : WriteResult::written;
        if (result == WriteResult::written) {
            Detach(*tile);
            return tile;
        }
        allow_new_slots = allow_new_slots && result != WriteResult::no_room;
        if (refusals < refused.size()) // one that was changed only now is not tried again anyway
            refused[refusals++] = tile;
        tile->EndClaim(false);
    }
    return may_grow ? CommitTile() : nullptr;
}

// While the disk is full, and the program can give something up for it.
template <class Attempt>
auto ITileManager::RetryWithMoreRoom(StateLock& lock, Attempt attempt) -> decltype(attempt())
{
    while (disk_full_ && free_memory_ && !asking) {
        lock.unlock();
        std::lock_guard one_at_a_time(asking_);
        lock.lock();
        if (auto result = attempt())
            return result;
        lock.unlock();
        asking = true;
        const bool freed = free_memory_();
        asking = false;
        lock.lock();
        if (auto result = attempt())
            return result;
        if (!freed)
            break;
    }
    return {};
}

ITile* ITileManager::ObtainTile(StateLock& lock)
{
    disk_full_ = false;
    if (ITile* tile = TakeTile(true))
        return tile;
    if (ITile* tile = RetryWithMoreRoom(lock, [this] { return TakeTile(true); }))
        return tile;
    if (disk_full_ && !overflow_reported_)
        overflow_ = overflow_reported_ = true;
    ITile::changes_stay_in_memory = true;
    return tiles_ && in_use_ < limit_beyond(budget_) + kept_for_reading ? CommitTile() : nullptr;
}

bool ITileManager::ReduceChanges()
{
    const auto changed = [this] {
        return std::count_if(&tiles_[0], &tiles_[committed_end_], [](const ITile& tile) { return tile.dirty_.load(); });
    };
    while (changed() >= limit_beyond(budget_)) {
        ITile* const oldest = OldestChangedTile();
        if (oldest && WriteUnlockedTile(*oldest))
            continue;
        ITile* const replaced = OldestChangedTile(true);
        if (!replaced || !WriteUnlockedTile(*replaced))
            return false;
    }
    return true;
}

bool ITileManager::HasRoomForChange(StateLock& lock)
{
    return !ITile::changes_stay_in_memory || ReduceChanges() ||
           RetryWithMoreRoom(lock, [this] { return ReduceChanges(); });
}

bool ITileManager::HasRoomForChanges()
{
    StateLock lock(state_);
    return HasRoomForChange(lock);
}

void ITileManager::Detach(ITile& tile)
{
    if (tile.control_)
        tile.control_->tile_.store(nullptr, std::memory_order_release);
    tile.control_ = nullptr;
    tile.database_ = nullptr;
    tile.dirty_ = false;
    tile.last_use_ = 0;
    SetFree(tile, true);
}

ITile* ITileManager::grab_tile()
{
    StateLock lock(state_);
    ITile* tile = ObtainTile(lock);
    if (tile) {
        SetFree(*tile, false);
        tile->grabbed_ = true;
        tile->EndClaim(true);
    }
    return tile;
}

void ITileManager::ungrab_tile(ITile* tile)
{
    if (!tile)
        return;
    StateLock lock(state_);
    tile->grabbed_ = false;
    Detach(*tile);
    tile->Unlock();
}

bool ITileManager::write_dirty_buffer()
{
    constexpr int tiles_given_back = 16; // at a time, when other programs need memory
    ReportPendingError();
    StateLock lock(state_);
    if (in_use_ > budget_)
        FreeTiles((in_use_ - budget_) * tile_cost);
    if (in_use_ > always_granted && available_memory() < memory_of_this_machine() / 20)
        FreeTiles(tiles_given_back * tile_cost);
    if (!paging_file_->IsOpen())
        return false;
    paging_file_->ReturnFreeRoom();
    ITile* const oldest = OldestChangedTile();
    return oldest && WriteUnlockedTile(*oldest);
}
