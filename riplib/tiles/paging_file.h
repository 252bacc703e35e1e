#pragma once

#include <cstdint>
#include <filesystem>
#include <vector>

// Pixels that have to leave memory, in slots of one tile each. The file is made when the first slot is taken.
// It loses its name at once, so that nobody else can open it and it ends with the process, however that ends.
//
// It leaves room on the disk, where the user's pictures often lie too.
//
// Slots are shared: an undo step and the picture keep one copy of what has not changed. Address 0 is no slot.
class PagingFile
{
public:
    PagingFile() = default;
    PagingFile(const PagingFile&) = delete;
    PagingFile& operator=(const PagingFile&) = delete;
    ~PagingFile();

    // Both hold from the next creation on. Without a folder, or when it cannot be used, the system's serves.
    void SetFolder(const std::filesystem::path& folder) { m_folder = folder; }
    void SetName(const std::filesystem::path& name) { m_name = name; }

    bool IsOpen() const { return m_file >= 0; }
    void Close();

    int64_t TakeSlot(); // 0 when the file cannot be made or cannot grow
    void ShareSlot(int64_t address);
    void LeaveSlot(int64_t address); // nothing for 0
    bool IsShared(int64_t address) const;

    // Gives the disk back what the free slots take, if that is much.
    void ReturnFreeRoom();

    bool Write(int64_t address, const uint32_t* pixels);
    bool Read(int64_t address, uint32_t* pixels) const;
    void ReadAhead(int64_t address) const; // returns at once

private:
    bool Open();
    bool Create(const std::filesystem::path& folder);
    bool Grow(size_t slots);
    bool MayTake(int64_t bytes) const;
    bool HasRoom(size_t slot); // again, if it was given back

    std::filesystem::path m_folder;
    std::filesystem::path m_name = "dbry.temp";
    int m_file = -1;
    std::vector<uint32_t> m_users;   // by slot
    std::vector<bool> m_has_no_room; // by slot: given back to the disk
    size_t m_used = 0;
    size_t m_first_free = 1; // no free slot lies before it
};
