#include "riplib/tiles/paging_file.h"

#include <cerrno>
#include <cstdlib>
#include <fcntl.h>
#include <string>
#include <sys/statvfs.h>
#include <system_error>
#include <unistd.h>

#include "riplib/tile.h"

namespace
{

constexpr size_t slots_to_add = 251;
constexpr int64_t room_left_to_others = 300'000'000; // bytes, but never more than a tenth of the disk

// /tmp often lies in memory, which is what there is too little of.
std::filesystem::path system_temporary_folder()
{
    if (const char* chosen = std::getenv("TMPDIR"); chosen && *chosen)
        return chosen;
    std::error_code error;
    return std::filesystem::is_directory("/var/tmp", error) ? "/var/tmp" : "/tmp";
}

template <class Transfer, class Bytes>
bool transfer_tile(Transfer transfer, int file, Bytes* bytes, int64_t address)
{
    for (int64_t done = 0; done < tile_bytes;) {
        const ssize_t moved = transfer(file, bytes + done, size_t(tile_bytes - done), address + done);
        if (moved < 0 && errno == EINTR)
            continue;
        if (moved <= 0)
            return false;
        done += moved;
    }
    return true;
}

} // namespace

PagingFile::~PagingFile()
{
    Close();
}

void PagingFile::Close()
{
    if (IsOpen())
        close(m_file);
    m_file = -1;
    m_users.clear();
    m_has_no_room.clear();
    m_used = 0;
    m_first_free = 1;
}

bool PagingFile::Open()
{
    return (!m_folder.empty() && Create(m_folder)) || Create(system_temporary_folder());
}

bool PagingFile::Create(const std::filesystem::path& folder)
{
    constexpr int attempts = 100;
    for (int attempt = 0; attempt < attempts && !IsOpen(); attempt++) {
        std::filesystem::path path = folder / m_name;
        if (attempt > 0)
            path += std::to_string(attempt);
        m_file = open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, 0600);
        if (IsOpen())
            unlink(path.c_str());
        else if (errno != EEXIST)
            return false;
    }
    m_users.assign(1, 1); // address 0 stays unused
    m_has_no_room.assign(1, false);
    return IsOpen();
}

bool PagingFile::MayTake(int64_t bytes) const
{
    struct statvfs disk = {};
    if (fstatvfs(m_file, &disk) != 0)
        return true;
    const int64_t block = int64_t(disk.f_frsize);
    const int64_t kept = std::min(room_left_to_others, int64_t(disk.f_blocks) * block / 10);
    return int64_t(disk.f_bavail) * block - bytes >= kept;
}

bool PagingFile::Grow(size_t slots)
{
    const int64_t old_end = int64_t(m_users.size()) * tile_bytes;
    const int64_t added = int64_t(slots) * tile_bytes;
    // Room that is set aside now cannot be missing when a tile has to be written.
    const bool grown = MayTake(added) && (fallocate(m_file, 0, old_end, added) == 0 ||
                                          (errno == EOPNOTSUPP && ftruncate(m_file, old_end + added) == 0));
    if (grown) {
        m_users.resize(m_users.size() + slots, 0);
        m_has_no_room.resize(m_users.size(), false);
    }
    return grown;
}

void PagingFile::ReturnFreeRoom()
{
    constexpr size_t worth_while = 2 * slots_to_add;
    const size_t free = m_users.size() - std::min(m_used + 1, m_users.size());
    if (!IsOpen() || free < worth_while || free < m_used / 4)
        return;
    const auto is_unused = [this](size_t slot) { return m_users[slot] == 0 && !m_has_no_room[slot]; };
    for (size_t begin = 1, end; begin < m_users.size(); begin = end + 1) {
        for (end = begin; end < m_users.size() && is_unused(end);)
            end++;
        if (end > begin && fallocate(m_file, FALLOC_FL_PUNCH_HOLE | FALLOC_FL_KEEP_SIZE, int64_t(begin) * tile_bytes,
                                     int64_t(end - begin) * tile_bytes) == 0)
            std::fill(m_has_no_room.begin() + ptrdiff_t(begin), m_has_no_room.begin() + ptrdiff_t(end), true);
    }
}

bool PagingFile::HasRoom(size_t slot)
{
    const int64_t address = int64_t(slot) * tile_bytes;
    if (m_has_no_room[slot] && MayTake(tile_bytes) && fallocate(m_file, 0, address, tile_bytes) == 0)
        m_has_no_room[slot] = false;
    return !m_has_no_room[slot];
}

int64_t PagingFile::TakeSlot()
{
    if (!IsOpen() && !Open())
        return 0;
    while (m_first_free < m_users.size() && m_users[m_first_free] > 0)
        m_first_free++;
    if (m_first_free == m_users.size() && !Grow(slots_to_add) && !Grow(1))
        return 0;
    size_t slot = m_first_free;
    if (!HasRoom(slot)) // others may still have theirs
        while (slot < m_users.size() && (m_users[slot] > 0 || m_has_no_room[slot]))
            slot++;
    if (slot == m_users.size())
        return 0;
    m_users[slot] = 1;
    m_used++;
    return int64_t(slot) * tile_bytes;
}

void PagingFile::ShareSlot(int64_t address)
{
    if (address > 0)
        m_users[size_t(address / tile_bytes)]++;
}

void PagingFile::LeaveSlot(int64_t address)
{
    const size_t slot = size_t(address / tile_bytes);
    if (slot == 0 || slot >= m_users.size() || m_users[slot] == 0)
        return;
    if (--m_users[slot] == 0) {
        m_first_free = std::min(m_first_free, slot);
        m_used--;
    }
}

bool PagingFile::IsShared(int64_t address) const
{
    return address > 0 && m_users[size_t(address / tile_bytes)] > 1;
}

bool PagingFile::Write(int64_t address, const uint32_t* pixels)
{
    return transfer_tile(pwrite, m_file, reinterpret_cast<const uint8_t*>(pixels), address);
}

bool PagingFile::Read(int64_t address, uint32_t* pixels) const
{
    return address > 0 && transfer_tile(pread, m_file, reinterpret_cast<uint8_t*>(pixels), address);
}

void PagingFile::ReadAhead(int64_t address) const
{
    if (address > 0)
        posix_fadvise(m_file, address, tile_bytes, POSIX_FADV_WILLNEED);
}
