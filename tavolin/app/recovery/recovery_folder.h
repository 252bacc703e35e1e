#pragma once

#include <filesystem>
#include <string>
#include <vector>

// Where the copies lie: a folder for each running program, which holds a lock on it until it ends in any way.
class RecoveryFolder
{
public:
    explicit RecoveryFolder(const std::filesystem::path& parent);
    ~RecoveryFolder(); // leaves the copies for the next start
    RecoveryFolder(const RecoveryFolder&) = delete;
    RecoveryFolder& operator=(const RecoveryFolder&) = delete;

    const std::filesystem::path& Path() const { return path; } // empty when it could not be made
    void Remove();                                             // with all that is in it

private:
    std::filesystem::path path;
    int lock = -1;
};

// Copies of programs that ended without removing them, moved into `target` under the time of the copy and the
// document's name. Equal names are numbered; a copy that cannot be moved stays for the next time.
std::vector<std::filesystem::path> collect_lost_copies(const std::filesystem::path& parent,
                                                       const std::filesystem::path& target);

// The name of a copy, which tells the document's; `number` sets copies of equal names apart.
std::filesystem::path copy_name(int number, const std::string& document_name);

// What was written is there after a power failure, too; false when the disk refuses it.
bool reach_disk(const std::filesystem::path& file);
