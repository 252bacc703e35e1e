#pragma once

#include <cstdint>
#include <filesystem>
#include <vector>

// Pixels that have to leave memory, in slots of one tile each. The file is made when the first slot is taken.
// It loses its name at once, so that nobody else can open it and it ends with the process, however that ends.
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
    void SetFolder(const std::filesystem::path& folder) { folder_ = folder; }
    void SetName(const std::filesystem::path& name) { name_ = name; }

    bool IsOpen() const { return file_ >= 0; }
    void Close();

    int64_t TakeSlot(); // 0 when the file cannot be made or cannot grow
    void ShareSlot(int64_t address);
    void LeaveSlot(int64_t address); // nothing for 0
    bool IsShared(int64_t address) const;

    bool Write(int64_t address, const uint32_t* pixels);
    bool Read(int64_t address, uint32_t* pixels) const;
    void ReadAhead(int64_t address) const; // returns at once

private:
    bool Open();
    bool Create(const std::filesystem::path& folder);
    bool Grow(size_t slots);

    std::filesystem::path folder_;
    std::filesystem::path name_ = "dbry.temp";
    int file_ = -1;
    std::vector<uint32_t> users_; // by slot
    size_t first_free_ = 1;       // no free slot lies before it
};
