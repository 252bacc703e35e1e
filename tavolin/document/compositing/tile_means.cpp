#include "tavolin/document/compositing/tile_means.h"

#include "riplib/rip.h"

#include <array>
#include <functional>
#include <mutex>
#include <unordered_map>
#include <utility>

namespace
{

// Threads that ask at the same time seldom ask the same shelf.
constexpr size_t shelves = 64;

// Those used lately, and those before them. Once the new ones fill their part of the memory they become the old ones.
struct KeptMeans {
    // A view goes back and forth between some sizes, each with squares of its own.
    using Key = std::pair<const ITileControl*, int>;
    struct HashOfKey {
        size_t operator()(const Key& key) const
        {
            return std::hash<const void*>()(key.first) * 31 + size_t(key.second);
        }
    };
    using Generation = std::unordered_map<Key, std::shared_ptr<TileMeans>, HashOfKey>;

    void Keep(const Key& key, const std::shared_ptr<TileMeans>& means)
    {
        constexpr uint64_t part_of_tiles = 20;
        if (bytes + means->Bytes() > RIP_instance().GetTotalMemForApp() / part_of_tiles / shelves) {
            before = std::exchange(lately, {});
            bytes = 0;
        }
        lately[key] = means;
        bytes += means->Bytes();
    }

    std::mutex lock;
    Generation lately, before;
    size_t bytes = 0; // of those used lately
};

std::array<KeptMeans, shelves>& all_kept_means()
{
    static auto& all = *new std::array<KeptMeans, shelves>;
    return all;
}

} // namespace

TileMeans::TileMeans(const TileShares& shares, const Form& form)
    : m_shares(shares),
      m_form(form),
      m_period(ITileControl::BeginPeriod()),
      m_states(std::make_unique<std::atomic<uint8_t>[]>(size_t(form.down.count))),
      m_means(std::make_unique_for_overwrite<uint32_t[]>(Bytes() / sizeof(uint32_t)))
{
}

void TileMeans::ForgetAll()
{
    for (KeptMeans& kept : all_kept_means()) {
        const std::lock_guard lock(kept.lock);
        kept.lately.clear();
        kept.before.clear();
        kept.bytes = 0;
    }
}

std::shared_ptr<TileMeans> TileMeans::Of(const TileShares& shares, const Form& form)
{
    const KeptMeans::Key key = {shares[0].pixels.cells[0], form.distance};
    KeptMeans& kept = all_kept_means()[KeptMeans::HashOfKey()(key) / sizeof(ITileControl) % shelves];
    const std::lock_guard lock(kept.lock);
    if (const auto found = kept.lately.find(key); found != kept.lately.end() && found->second->Holds(shares, form))
        return found->second;
    std::shared_ptr<TileMeans> means;
    if (const auto found = kept.before.find(key); found != kept.before.end() && found->second->Holds(shares, form))
        means = found->second;
    else
        means = std::make_shared<TileMeans>(shares, form);
    kept.Keep(key, means);
    return means;
}
