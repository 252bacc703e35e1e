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
constexpr uint32_t desired_free_memory = 5'000'000;

// Tiles start at whole pages, so that each one's memory can be given back to the system without its neighbour's.
// Many ARM machines have pages of 16 or 64 KB.
int64_t tile_stride()
{
    static const int64_t page = getpagesize();
    return (tile_bytes + page - 1) / page * page;
}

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
    return int(std::clamp<uint64_t>(space.rlim_cur / 3 / uint64_t(tile_stride()), smallest_pool, uint64_t(wanted)));
}

uint64_t memory_of_this_machine()
{
    return uint64_t(sysconf(_SC_PHYS_PAGES)) * uint64_t(sysconf(_SC_PAGESIZE));
}

// For more tiles than these, other programs come first.
int always_granted()
{
    static const int tiles = ITileManager::GrantedFor(memory_of_this_machine());
    return tiles;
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

ITileManager::ITileManager()
    : m_physical_memory(memory_of_this_machine()), m_paging_file(std::make_unique<PagingFile>())
{
    init_tiles();
}

bool ITileManager::init_tiles()
{
    StateLock lock(m_state);
    if (m_tiles)
        return true;
    // A start that leaves nothing for windows ends there.
    const auto reserve = [](int tiles) {
        constexpr size_t for_the_rest = 48 << 20;
        const size_t size = size_t(tile_stride()) * size_t(tiles);
        void* const space = mmap(nullptr, size + for_the_rest, PROT_READ | PROT_WRITE,
                                 MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
        if (space != MAP_FAILED)
            munmap(static_cast<uint8_t*>(space) + size, for_the_rest);
        return space;
    };
    m_pool_size = first_pool_to_try(std::max(BudgetFor(memory_of_this_machine(), 100), always_granted()));
    void* memory = reserve(m_pool_size);
    while (memory == MAP_FAILED && m_pool_size / 2 >= smallest_pool)
        memory = reserve(m_pool_size /= 2);
    if (memory == MAP_FAILED)
        return false;
    UpdateBudget(lock);
    // Tiles are taken in order, so large pages fill up, and the system has to provide far fewer of them.
    madvise(memory, size_t(tile_stride()) * size_t(m_pool_size), MADV_HUGEPAGE);
    void* const records = mmap(nullptr, sizeof(ITile) * size_t(m_pool_size), PROT_READ | PROT_WRITE,
                               MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    if (records == MAP_FAILED)
        return false;
    m_memory = static_cast<uint8_t*>(memory);
    m_tiles = static_cast<ITile*>(records);
    return true;
}

bool ITileManager::IsInitialized() const
{
    StateLock lock(m_state);
    return m_tiles != nullptr;
}

void ITileManager::cleanupTiles()
{
    StateLock lock(m_state);
    m_paging_file->Close();
    for (int i = 0; i < m_committed_end; i++) {
        Detach(m_tiles[i]);
        m_tiles[i].m_committed = false;
    }
    if (m_memory)
        madvise(m_memory, size_t(tile_stride()) * size_t(m_pool_size), MADV_DONTNEED);
    m_first_uncommitted = m_committed_end = m_first_free = m_in_use = m_free = m_granted = 0;
    m_oldest.clear();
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

int ITileManager::GrantedFor(uint64_t physical_memory)
{
    constexpr uint64_t most = uint64_t(2) << 30;
    return int(std::min(physical_memory / 4, most) / uint64_t(tile_cost));
}

void ITileManager::UpdateBudget(StateLock&)
{
    const int most = (m_pool_size - kept_for_reading - limit_beyond(0)) * 4 / 5 + 1;
    m_budget = std::min(BudgetFor(m_physical_memory, m_usage_percent), std::max(most, smallest_budget));
    m_granted = 0;
    FreeTiles((m_in_use - m_budget) * tile_cost);
}

// Asked for before a tile is added. The answer holds for a while.
bool ITileManager::OthersLeaveMemory()
{
    constexpr int tiles_at_once = 256;
    constexpr auto pause = std::chrono::milliseconds(200);
    if (m_in_use < std::max(always_granted(), m_granted))
        return true;
    const auto now = std::chrono::steady_clock::now();
    if (now < m_next_request)
        return false;
    if (available_memory() >= memory_of_this_machine() / 10 + uint64_t(tiles_at_once) * tile_stride()) {
        m_granted = m_in_use + tiles_at_once;
        return true;
    }
    m_next_request = now + pause;
    return false;
}

void ITileManager::SetPhysicalMemoryUsage(int percent)
{
    StateLock lock(m_state);
    m_usage_percent = percent;
    UpdateBudget(lock);
}

void ITileManager::SetPhysicalMemory(uint64_t bytes)
{
    StateLock lock(m_state);
    m_physical_memory = bytes;
    UpdateBudget(lock);
}

uint64_t ITileManager::GetTotalMemForApp() const
{
    return uint64_t(get_tile_budget()) * tile_cost;
}

uint64_t ITileManager::GetFreeMem() const
{
    StateLock lock(m_state);
    return uint64_t(std::max(m_budget - m_in_use, 0)) * tile_cost;
}

uint32_t ITileManager::GetDesiredFreeMem() const
{
    return desired_free_memory;
}

int ITileManager::get_n_tiles() const
{
    StateLock lock(m_state);
    return m_in_use;
}

int ITileManager::get_tile_budget() const
{
    StateLock lock(m_state);
    return m_budget;
}

int ITileManager::locked_tiles() const
{
    StateLock lock(m_state);
    return int(
        std::count_if(&m_tiles[0], &m_tiles[m_committed_end], [](const ITile& tile) { return tile.IsLocked(); }));
}

int ITileManager::free_tiles() const
{
    StateLock lock(m_state);
    return int(std::count_if(&m_tiles[0], &m_tiles[m_committed_end],
                             [](const ITile& tile) { return tile.m_committed && tile.m_free && !tile.IsLocked(); }));
}

bool ITileManager::memory_prep(uint64_t bytes)
{
    StateLock lock(m_state);
    if (m_in_use == 0)
        return true;
    const int64_t available = (m_budget - m_in_use) * tile_cost;
    const int64_t wanted = int64_t(std::min<uint64_t>(bytes, INT64_MAX / 2));
    return wanted <= available || FreeTiles(wanted - available) >= wanted - available;
}

int64_t ITileManager::free_mem(int64_t bytes)
{
    StateLock lock(m_state);
    return FreeTiles(bytes);
}

int64_t ITileManager::FreeTiles(int64_t bytes)
{
    int64_t freed = 0;
    while (freed < bytes && m_in_use > 1) {
        ITile* tile = TakeTile(false);
        if (!tile)
            break;
        Decommit({tile, 1});
        freed += tile_cost;
    }
    return freed;
}

void ITileManager::GiveBackFreeTiles()
{
    StateLock lock(m_state);
    const auto claim = [](ITile& tile) {
        return tile.m_committed && tile.m_free && !tile.m_grabbed && tile.TryClaim();
    };
    for (int i = 0; m_free > 0 && i < m_committed_end; i++) {
        const int first = i;
        while (i < m_committed_end && claim(m_tiles[i]))
            i++;
        if (i > first)
            Decommit({&m_tiles[first], size_t(i - first)});
    }
    m_granted = 0; // others may need it by the time that it is wanted again
}

// --- Tiles

void ITileManager::SetFree(ITile& tile, bool free)
{
    if (tile.m_free != free)
        m_free += free ? 1 : -1;
    tile.m_free = free;
    if (free)
        m_first_free = std::min(m_first_free, int(&tile - m_tiles));
}

ITile* ITileManager::CommitTile()
{
    while (m_first_uncommitted < m_made && m_tiles[m_first_uncommitted].m_committed)
        m_first_uncommitted++;
    for (int i = m_first_uncommitted; i < m_pool_size; i++) {
        if (i == m_made) {
            new (&m_tiles[i]) ITile;
            m_tiles[i].m_data = reinterpret_cast<uint32_t*>(m_memory + i * tile_stride());
            m_made++;
        }
        ITile& tile = m_tiles[i];
        if (tile.m_committed || !tile.TryClaim())
            continue;
        tile.m_committed = true;
        m_committed_end = std::max(m_committed_end, i + 1);
        m_first_free = std::min(m_first_free, i);
        m_in_use++;
        m_free++;
        return &tile;
    }
    return nullptr;
}

void ITileManager::Decommit(std::span<ITile> tiles)
{
    madvise(tiles.front().m_data, tiles.size() * size_t(tile_stride()), MADV_DONTNEED);
    for (ITile& tile : tiles) {
        tile.m_committed = false;
        tile.EndClaim(false);
    }
    m_first_uncommitted = std::min(m_first_uncommitted, int(&tiles.front() - m_tiles));
    m_in_use -= int(tiles.size());
    m_free -= int(tiles.size());
}

ITile* ITileManager::FindFree()
{
    if (m_free == 0)
        return nullptr;
    while (m_first_free < m_committed_end && !(m_tiles[m_first_free].m_committed && m_tiles[m_first_free].m_free))
        m_first_free++;
    for (int i = m_first_free; i < m_committed_end; i++) {
        ITile& tile = m_tiles[i];
        if (tile.m_committed && tile.m_free && !tile.m_grabbed && tile.TryClaim())
            return &tile;
    }
    return nullptr;
}

// Going through all tiles takes longer than writing one. So each time finds a few that will be the next to leave.
template <class CanLeave>
void ITileManager::CollectOldest(const CanLeave& can_leave)
{
    const size_t most = size_t(m_committed_end) / 64 + 1;
    const auto is_older = [](const OldTile& a, const OldTile& b) { return a.use < b.use; };
    m_oldest.clear();
    for (int i = 0; i < m_committed_end; i++) {
        ITile& tile = m_tiles[i];
        const OldTile found = {&tile, tile.m_last_use.load(std::memory_order_relaxed)};
        if (m_oldest.size() == most && !is_older(found, m_oldest.front()))
            continue;
        if (!tile.m_committed || tile.m_free || tile.m_grabbed || tile.m_holds.load(std::memory_order_relaxed) ||
            !can_leave(tile))
            continue;
        if (m_oldest.size() == most) {
            std::ranges::pop_heap(m_oldest, is_older);
            m_oldest.pop_back();
        }
        m_oldest.push_back(found);
        std::ranges::push_heap(m_oldest, is_older);
    }
    std::ranges::sort_heap(m_oldest, is_older);
    std::ranges::reverse(m_oldest);
}

ITile* ITileManager::FindLeastRecent(bool allow_new_slots, std::span<ITile* const> refused)
{
    if (ITile* const free = FindFree())
        return free;
    const auto can_leave = [&](const ITile& tile) {
        if (!tile.m_dirty.load(std::memory_order_relaxed))
            return true;
        if (refused.size() >= most_refusals)
            return false;
        const int64_t slot = tile.m_control->m_disk_address;
        return (allow_new_slots || (slot > 0 && !m_paging_file->IsShared(slot))) &&
               std::find(refused.begin(), refused.end(), &tile) == refused.end();
    };
    for (;;) {
        while (!m_oldest.empty()) {
            const auto [tile, use] = m_oldest.back();
            m_oldest.pop_back();
            const bool is_unused = tile->m_committed && !tile->m_free && !tile->m_grabbed && tile->m_last_use == use;
            if (is_unused && can_leave(*tile) && tile->TryClaim())
                return tile;
        }
        CollectOldest(can_leave);
        if (m_oldest.empty())
            return nullptr;
    }
}

// A claimed tile that belongs to no cell, or null.
ITile* ITileManager::TakeTile(bool may_grow)
{
    if (!m_tiles)
        return nullptr;
    may_grow = may_grow && m_in_use < m_budget && OthersLeaveMemory();
    if (may_grow && m_free == 0)
        if (ITile* fresh = CommitTile())
            return fresh;

    bool allow_new_slots = true;
    std::array<ITile*, most_refusals> refused;
    size_t refusals = 0;
    while (ITile* tile = FindLeastRecent(allow_new_slots, std::span(refused).first(refusals))) {
        if (tile->m_free)
            return tile;
        if (ITile* fresh = may_grow ? CommitTile() : nullptr) {
            tile->EndClaim(false);
            return fresh;
        }
        const WriteResult result = tile->m_dirty ? WriteTile(*tile) : WriteResult::written;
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
    while (m_disk_full && m_free_memory && !asking) {
        lock.unlock();
        std::lock_guard one_at_a_time(m_asking);
        lock.lock();
        if (auto result = attempt())
            return result;
        lock.unlock();
        asking = true;
        const bool freed = m_free_memory();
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
    m_disk_full = false;
    if (ITile* tile = TakeTile(true))
        return tile;
    if (ITile* tile = RetryWithMoreRoom(lock, [this] { return TakeTile(true); }))
        return tile;
    if (m_disk_full && !m_overflow_reported)
        m_overflow = m_overflow_reported = true;
    ITile::changes_stay_in_memory = true;
    return m_tiles && m_in_use < limit_beyond(m_budget) + kept_for_reading ? CommitTile() : nullptr;
}

bool ITileManager::ReduceChanges()
{
    const auto changed = [this] {
        return std::count_if(&m_tiles[0], &m_tiles[m_committed_end],
                             [](const ITile& tile) { return tile.m_dirty.load(); });
    };
    while (changed() >= limit_beyond(m_budget)) {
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
    StateLock lock(m_state);
    return HasRoomForChange(lock);
}

void ITileManager::Detach(ITile& tile)
{
    if (tile.m_control)
        tile.m_control->m_tile.store(nullptr, std::memory_order_release);
    tile.m_control = nullptr;
    tile.m_database = nullptr;
    tile.m_dirty = false;
    tile.m_last_use = 0;
    SetFree(tile, true);
}

ITile* ITileManager::grab_tile()
{
    StateLock lock(m_state);
    ITile* tile = ObtainTile(lock);
    if (tile) {
        SetFree(*tile, false);
        tile->m_grabbed = true;
        tile->EndClaim(true);
    }
    return tile;
}

void ITileManager::ungrab_tile(ITile* tile)
{
    if (!tile)
        return;
    StateLock lock(m_state);
    tile->m_grabbed = false;
    Detach(*tile);
    tile->Unlock();
}

bool ITileManager::write_dirty_buffer()
{
    constexpr int tiles_given_back = 16; // at a time, when other programs need memory
    ReportPendingError();
    StateLock lock(m_state);
    if (m_in_use > m_budget)
        FreeTiles((m_in_use - m_budget) * tile_cost);
    if (m_in_use > always_granted() && available_memory() < memory_of_this_machine() / 20)
        FreeTiles(tiles_given_back * tile_cost);
    if (!m_paging_file->IsOpen())
        return false;
    m_paging_file->ReturnFreeRoom();
    ITile* const oldest = OldestChangedTile();
    return oldest && WriteUnlockedTile(*oldest);
}
