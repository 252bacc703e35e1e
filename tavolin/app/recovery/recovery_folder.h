#pragma once

#include <filesystem>
#include <string>
#include <vector>

// Where the copies lie: a folder for each running program, which holds a lock on it until it ends in any way. It is
// made in the first of some places that can be written.
class RecoveryFolder
{
public:
    explicit RecoveryFolder(const std::vector<std::filesystem::path>& parents);
    ~RecoveryFolder(); // leaves the copies for the next start
    RecoveryFolder(const RecoveryFolder&) = delete;
    RecoveryFolder& operator=(const RecoveryFolder&) = delete;

    const std::filesystem::path& Path() const { return m_places[m_current].path; } // empty: no place can be written

    // This place does not take a copy: the next one shall. What is there stays. False: none is left, and the first has
    // its turn again.
    bool MoveOn();
    void Remove(); // with all that is in it

private:
    struct Place {
        std::filesystem::path parent, path = {};
        int lock = -1;
    };

    static bool Make(Place& place);

    std::vector<Place> m_places;
    size_t m_current = 0;
};

// Copies of programs that ended without removing them.
struct LostCopies {
    std::vector<std::filesystem::path>
        moved; // under the time of the copy and the document's name; equal ones are numbered
    std::vector<std::filesystem::path> left; // which could not be moved: they stay for the next time
};

// Where homes of one account share a place, each has what was made in it. The account's own also has the copies whose
// home is gone.
enum class CopiesOf { every_home, this_home };
LostCopies collect_lost_copies(const std::filesystem::path& parent, const std::filesystem::path& target,
                               CopiesOf owner = CopiesOf::every_home);

// "2026-03-03 14-05 Harbour", by the time and the name of a copy.
std::string rescued_name(const std::filesystem::path& copy);

// The name of a copy, which tells the document's; `number` sets copies of equal names apart.
std::filesystem::path copy_name(int number, const std::string& document_name);

// What was written is there after a power failure, too; false when the disk refuses it.
bool reach_disk(const std::filesystem::path& file);
