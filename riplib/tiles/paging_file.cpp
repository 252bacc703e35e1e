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
        close(file_);
    file_ = -1;
    users_.clear();
    has_no_room_.clear();
    used_ = 0;
    first_free_ = 1;
}

bool PagingFile::Open()
{
    return (!folder_.empty() && Create(folder_)) || Create(system_temporary_folder());
}

bool PagingFile::Create(const std::filesystem::path& folder)
{
    constexpr int attempts = 100;
    for (int attempt = 0; attempt < attempts && !IsOpen(); attempt++) {
        std::filesystem::path path = folder / name_;
        if (attempt > 0)
            path += std::to_string(attempt);
        file_ = open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, 0600);
        if (IsOpen())
            unlink(path.c_str());
        else if (errno != EEXIST)
            return false;
    }
    users_.assign(1, 1); // address 0 stays unused
    has_no_room_.assign(1, false);
    return IsOpen();
}

bool PagingFile::MayTake(int64_t bytes) const
{
    struct statvfs disk = {};
    if (fstatvfs(file_, &disk) != 0)
        return true;
    const int64_t block = int64_t(disk.f_frsize);
    const int64_t kept = std::min(room_left_to_others, int64_t(disk.f_blocks) * block / 10);
    return int64_t(disk.f_bavail) * block - bytes >= kept;
}

bool PagingFile::Grow(size_t slots)
{
    const int64_t old_end = int64_t(users_.size()) * tile_bytes;
    const int64_t added = int64_t(slots) * tile_bytes;
    // Room that is set aside now cannot be missing when a tile has to be written.
    const bool grown = MayTake(added) && (fallocate(file_, 0, old_end, added) == 0 ||
                                          (errno == EOPNOTSUPP && ftruncate(file_, old_end + added) == 0));
    if (grown) {
        users_.resize(users_.size() + slots, 0);
        has_no_room_.resize(users_.size(), false);
    }
    return grown;
}

void PagingFile::ReturnFreeRoom()
{
    constexpr size_t worth_while = 2 * slots_to_add;
    const size_t free = users_.size() - std::min(used_ + 1, users_.size());
    if (!IsOpen() || free < worth_while || free < used_ / 4)
        return;
    const auto is_unused = [this](size_t slot) { return users_[slot] == 0 && !has_no_room_[slot]; };
    for (size_t begin = 1, end; begin < users_.size(); begin = end + 1) {
        for (end = begin; end < users_.size() && is_unused(end);)
            end++;
        if (end > begin && fallocate(file_, FALLOC_FL_PUNCH_HOLE | FALLOC_FL_KEEP_SIZE, int64_t(begin) * tile_bytes,
                                     int64_t(end - begin) * tile_bytes) == 0)
            std::fill(has_no_room_.begin() + ptrdiff_t(begin), has_no_room_.begin() + ptrdiff_t(end), true);
    }
}

bool PagingFile::HasRoom(size_t slot)
{
    const int64_t address = int64_t(slot) * tile_bytes;
    if (has_no_room_[slot] && MayTake(tile_bytes) && fallocate(file_, 0, address, tile_bytes) == 0)
        has_no_room_[slot] = false;
    return !has_no_room_[slot];
}

int64_t PagingFile::TakeSlot()
{
    if (!IsOpen() && !Open())
        return 0;
    while (first_free_ < users_.size() && users_[first_free_] > 0)
        first_free_++;
    if (first_free_ == users_.size() && !Grow(slots_to_add) && !Grow(1))
        return 0;
    size_t slot = first_free_;
    if (!HasRoom(slot)) // others may still have theirs
        while (slot < users_.size() && (users_[slot] > 0 || has_no_room_[slot]))
            slot++;
    if (slot == users_.size())
        return 0;
    users_[slot] = 1;
    used_++;
    return int64_t(slot) * tile_bytes;
}

void PagingFile::ShareSlot(int64_t address)
{
    if (address > 0)
        users_[size_t(address / tile_bytes)]++;
}

void PagingFile::LeaveSlot(int64_t address)
{
    const size_t slot = size_t(address / tile_bytes);
    if (slot == 0 || slot >= users_.size() || users_[slot] == 0)
        return;
    if (--users_[slot] == 0) {
        first_free_ = std::min(first_free_, slot);
        used_--;
    }
}

bool PagingFile::IsShared(int64_t address) const
{
    return address > 0 && users_[size_t(address / tile_bytes)] > 1;
}

bool PagingFile::Write(int64_t address, const uint32_t* pixels)
{
    return transfer_tile(pwrite, file_, reinterpret_cast<const uint8_t*>(pixels), address);
}

bool PagingFile::Read(int64_t address, uint32_t* pixels) const
{
    return address > 0 && transfer_tile(pread, file_, reinterpret_cast<uint8_t*>(pixels), address);
}

void PagingFile::ReadAhead(int64_t address) const
{
    if (address > 0)
        posix_fadvise(file_, address, tile_bytes, POSIX_FADV_WILLNEED);
}
