#include "tavolin/io/native/kept_rows.h"

#include "riplib/picture_database.h"

#include <algorithm>
#include <ostream>

#include <fcntl.h>
#include <unistd.h>

namespace
{

constexpr int64_t block = 4096; // what disks give back at a time

// A row depends on the one above it, too.
bool has_changed(const KeptRowStore::Part& rows, uint64_t period)
{
    const int columns = rows.pixels->GetXTiles(), last_row = rows.pixels->GetYTiles() - 1;
    const int from = std::clamp((rows.top + rows.first - 1) / tile_size, 0, last_row);
    const int to = std::clamp((rows.top + rows.end - 1) / tile_size, 0, last_row);
    for (int cell = from * columns; cell < (to + 1) * columns; cell++)
        if (rows.pixels->GetTileControl(cell)->HasChangedSince(period))
            return true;
    return false;
}

int64_t pixels_of(const IPictureDatabase& pixels)
{
    return int64_t(pixels.GetXTiles()) * pixels.GetYTiles() * tile_words;
}

} // namespace

KeptRowStore::KeptRowStore(const std::filesystem::path& folder)
{
    std::string name = (folder / "rows.XXXXXX").string();
    m_store = mkostemp(name.data(), O_CLOEXEC);
    if (m_store >= 0)
        unlink(name.c_str());
}

KeptRowStore::~KeptRowStore()
{
    if (m_store >= 0)
        close(m_store);
}

void KeptRowStore::Forget(const KeptPart& dropped)
{
    const int64_t size = (dropped.size + block - 1) / block * block;
    if (fallocate(m_store, FALLOC_FL_PUNCH_HOLE | FALLOC_FL_KEEP_SIZE, dropped.place, size) != 0)
        m_wasted += size;
}

void KeptRowStore::BeginFile(bool is_over_broken_off)
{
    constexpr int64_t most_waste = 1'000'000'000;
    m_current = nullptr;
    if (m_wasted > most_waste && ftruncate(m_store, 0) == 0) {
        m_parts.clear();
        m_end = m_wasted = 0;
    }
    if (is_over_broken_off)
        return;
    m_file++;
    m_reached.clear();
}

void KeptRowStore::BreakOff(int64_t end)
{
    m_reached.push_back(end >= 0 ? end : INT64_MAX);
}

// Unless a later attempt has written over it.
bool KeptRowStore::IsInPlace(const KeptPart& kept, int64_t place) const
{
    return kept.last_file == m_file && kept.place_in_file == place &&
           std::all_of(m_reached.begin() + ptrdiff_t(std::min(kept.attempt + 1, m_reached.size())), m_reached.end(),
                       [&](int64_t end) { return end <= place; });
}

void KeptRowStore::EndFile()
{
    std::erase_if(m_codes, [&](const auto& entry) { return entry.second.last_file != m_file; });
    std::erase_if(m_parts, [&](const auto& entry) {
        const bool is_needless = entry.second.last_file != m_file;
        if (is_needless)
            Forget(entry.second);
        return is_needless;
    });
}

const HuffmanCode* KeptRowStore::FindCode(const IPictureDatabase& pixels)
{
    const auto found = m_codes.find(&pixels);
    m_current = found == m_codes.end() ? nullptr : &found->second;
    if (!m_current || m_current->pixels_coded > 2 * pixels_of(pixels))
        return nullptr;
    m_current->last_file = m_file;
    return &m_current->code;
}

const HuffmanCode& KeptRowStore::KeepCode(const IPictureDatabase& pixels, const HuffmanCode& code)
{
    m_current = &m_codes[&pixels];
    *m_current = {code, ++m_last_code, 0, m_file};
    return m_current->code;
}

bool KeptRowStore::Write(const Part& rows, std::ostream& stream)
{
    const auto found = m_parts.find(rows);
    if (found == m_parts.end() || !m_current || found->second.code != m_current->number ||
        has_changed(rows, found->second.period))
        return false;
    KeptPart& kept = found->second;
    const auto place_in_file = int64_t(stream.tellp());
    if (IsInPlace(kept, place_in_file)) {
        kept.attempt = m_reached.size();
        stream.seekp(kept.size, std::ios::cur);
        return true;
    }
    m_buffer.resize(size_t(kept.size));
    if (pread(m_store, m_buffer.data(), m_buffer.size(), kept.place) != ssize_t(kept.size))
        return false;
    stream.write(reinterpret_cast<const char*>(m_buffer.data()), kept.size);
    kept.last_file = m_file;
    kept.attempt = m_reached.size();
    kept.place_in_file = place_in_file;
    return true;
}

void KeptRowStore::Keep(const Part& rows, uint64_t period, std::span<const std::vector<uint8_t>> coded,
                        std::ostream& stream)
{
    if (!m_current || m_store < 0)
        return;
    if (const auto before = m_parts.find(rows); before != m_parts.end()) {
        Forget(before->second);
        m_parts.erase(before);
    }
    KeptPart kept = {
        .period = period, .code = m_current->number, .place = m_end, .last_file = m_file, .attempt = m_reached.size()};
    for (const std::vector<uint8_t>& bytes : coded) {
        if (pwrite(m_store, bytes.data(), bytes.size(), m_end + kept.size) != ssize_t(bytes.size()))
            return; // the disk is full: it is coded again next time
        kept.size += int64_t(bytes.size());
    }
    m_end += (kept.size + block - 1) / block * block;
    kept.place_in_file = int64_t(stream.tellp()) - kept.size;
    m_parts[rows] = kept;
    m_current->pixels_coded += int64_t(rows.end - rows.first) * rows.width;
}
